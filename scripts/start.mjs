import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildAll, dist } from './build.mjs';
import { main, root, setUp } from './setup.mjs';

/** `npm start`: sets up what is missing, builds what is stale, then runs the client until it ends. */

await main(async () => {
  setUp();
  await buildAll();
  const client = spawn(
    process.execPath,
    ['--enable-source-maps', join(root, dist, 'main.js'), ...process.argv.slice(2)],
    { stdio: 'inherit' },
  );
  // The terminal sends Ctrl+C to both; the client ends by itself and this script with it.
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => client.kill('SIGTERM'));
  return await new Promise((done) => client.on('exit', (code, signal) => done(signal ? 1 : (code ?? 0))));
});
