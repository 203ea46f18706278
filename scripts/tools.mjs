import { spawn } from 'node:child_process';
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

/** What the scripts share. They run before anything is installed. */

export const root = fileURLToPath(new URL('..', import.meta.url));

/** Lock files: one for each process that installs or builds, named by process id and start time. */
const CLAIMS = join(root, '.cache', 'setup');
const CLAIM = join(CLAIMS, `${process.pid}-${Date.now()}`);
const SIGN_OF_LIFE_MS = 1000;
/** A lock without a heartbeat for so long is stale: its process id may have been reused. */
const LONGEST_SILENCE_MS = 15 * SIGN_OF_LIFE_MS;
const CLAIM_CHECK_MS = 100;

/** Exit code of a command whose output is shown. */
export function run(command, args, options = {}) {
  const child = spawn(command, args, { cwd: root, stdio: 'inherit', ...options });
  return new Promise((done, fail) => {
    child.on('error', fail);
    child.on('exit', (code) => done(code ?? 1));
  });
}

/** Awaits all actions, then rejects with the first error. */
export async function together(actions) {
  const failed = (await Promise.allSettled(actions)).find(({ status }) => status === 'rejected');
  if (failed) throw failed.reason;
}

function isRunning(id) {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}

/** Process id of another lock's owner; stale locks are removed. */
function otherClaim() {
  for (const name of readdirSync(CLAIMS)) {
    const path = join(CLAIMS, name);
    if (path === CLAIM) continue;
    const lastSign = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    const owner = Number.parseInt(name);
    if (isRunning(owner) && Date.now() - lastSign < LONGEST_SILENCE_MS) return owner;
    rmSync(path, { force: true });
  }
  return undefined;
}

const claim = () => writeFileSync(CLAIM, '.');

/** Several clients can be started at once, but only one of them may install and build. */
export async function alone(action) {
  mkdirSync(CLAIMS, { recursive: true });
  for (let tries = 1; ; tries += 1) {
    let other = otherClaim();
    if (!other) {
      claim();
      // Check again: of two that lock at the same time at least one sees the other.
      other = otherClaim();
      if (!other) break;
      rmSync(CLAIM);
    }
    if (tries === 10) console.log(`Process ${other} installs or builds; waiting for it …`);
    await wait(CLAIM_CHECK_MS * (1 + Math.random()));
  }
  const signs = setInterval(claim, SIGN_OF_LIFE_MS);
  try {
    return await action();
  } finally {
    clearInterval(signs);
    rmSync(CLAIM, { force: true });
  }
}

/** Runs a script's main part; its errors are for people, so only their text is shown. */
export async function main(action) {
  try {
    process.exitCode = (await action()) ?? process.exitCode;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
}
