import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildAll, dist } from './build.mjs';
import { main, root, setUp } from './setup.mjs';

/** `npm run platform -- --port=PORT [--data-dir=DIR] [--test]`: the local platform alone. */

await main(async () => {
  setUp({ browser: false });
  await buildAll();
  const platform = spawn(
    process.execPath,
    ['--enable-source-maps', join(root, dist, 'platform.js'), ...process.argv.slice(2)],
    { stdio: 'inherit' },
  );
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => platform.kill('SIGTERM'));
  return await new Promise((done) => platform.on('exit', (code, signal) => done(signal ? 1 : (code ?? 0))));
});
