import { prepare, runProgram } from './build.mjs';
import { main } from './tools.mjs';

/** `npm run platform -- --port=PORT [--data-dir=DIR] [--test [--demo-data]]`: the local platform alone. */

await main(async () => {
  await prepare({ browser: false });
  await runProgram('platform');
});
