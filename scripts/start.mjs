import { prepare, runProgram } from './build.mjs';
import { main } from './tools.mjs';

/** `npm start`: sets up what is missing, builds what is stale, then runs the client until it ends. */

await main(async () => {
  await prepare();
  await runProgram('main');
});
