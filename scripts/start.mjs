import { fileURLToPath } from 'node:url';
import { endWithNpm, prepare, runProgram } from './build.mjs';
import { main, run } from './tools.mjs';
import { watch } from './watch.mjs';

/** `npm start`: sets up what is missing, builds what is stale, then runs the client until it ends. */

const PROGRAM = fileURLToPath(new URL('program.mjs', import.meta.url));

/** The client is a process of its own then, so that Vite doesn't keep it waiting. */
async function runWatched(given) {
  await prepare({ isWatched: true });
  await watch();
  if (process.env.npm_lifecycle_event) endWithNpm();
  // Ctrl+C reaches the client, too, and this command ends after it.
  process.on('SIGINT', () => undefined);
  const env = { ...process.env, npm_lifecycle_event: 'start' };
  process.exit(await run(process.execPath, [PROGRAM, 'main', ...given], { env }));
}

await main(async () => {
  const given = process.argv.slice(2);
  if (given.includes('--watch')) return runWatched(given.filter((argument) => argument !== '--watch'));
  await prepare();
  await runProgram('main');
});
