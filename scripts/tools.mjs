import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

/** What the scripts share. They run before anything is installed. */

export const root = fileURLToPath(new URL('..', import.meta.url));

const CACHE = join(root, '.cache');
const LOCK = join(CACHE, 'setup.lock');
const LOCK_CHECK_MS = 100;

/** Exit code of a command whose output is shown. */
export function run(command, args, options = {}) {
  const child = spawn(command, args, { cwd: root, stdio: 'inherit', ...options });
  return new Promise((done, fail) => {
    child.on('error', fail);
    child.on('exit', (code) => done(code ?? 1));
  });
}

function isRunning(id) {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}

function lockOwner() {
  try {
    return Number(readFileSync(LOCK, 'utf8'));
  } catch {
    return 0;
  }
}

/** Several clients can be started at once, but only one of them may install and build. */
export async function alone(action) {
  mkdirSync(CACHE, { recursive: true });
  for (let waited = 0; ; waited += LOCK_CHECK_MS) {
    try {
      writeFileSync(LOCK, String(process.pid), { flag: 'wx' });
      break;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
    }
    const owner = lockOwner();
    if (owner && !isRunning(owner)) rmSync(LOCK, { force: true });
    if (waited === 10 * LOCK_CHECK_MS) console.log(`Process ${owner} installs or builds; waiting for it …`);
    await wait(LOCK_CHECK_MS);
  }
  try {
    return await action();
  } finally {
    rmSync(LOCK, { force: true });
  }
}

/** Runs a script's main part; its errors are for people, so only their text is shown. */
export async function main(action) {
  try {
    process.exitCode = (await action()) ?? 0;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
}
