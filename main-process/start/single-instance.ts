import { createHash } from 'node:crypto';
import { existsSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { wait } from '../wait';

/**
 * One client for each data folder: the first holds a local socket there, a later start sends its
 * arguments to it and ends.
 */

const SOCKET_NAME = 'client.sock';
const ANSWER_TIMEOUT_MS = 5000;
const TAKEOVER_PAUSE_MS = 50;
const LONGEST_MESSAGE = 64 * 1024;

export interface InstanceLock {
  /** Arguments of later starts; those that came earlier are delivered at once. */
  onSecondStart(listener: (given: string[]) => void): void;
  release(): void;
}

/**
 * Socket paths may have about 100 characters, data folders more: the name is resolved from within the
 * folder. Binding and connecting happen before `action` returns.
 */
function within<Result>(folder: string, action: (path: string) => Result): Result {
  if (process.platform === 'win32') {
    return action(`\\\\.\\pipe\\velmora-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`);
  }
  const before = process.cwd();
  process.chdir(folder);
  try {
    return action(SOCKET_NAME);
  } finally {
    process.chdir(before);
  }
}

/** False when no client lives in the folder. */
function handOver(folder: string, given: string[]): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = within(folder, (path) => connect(path));
    socket.setTimeout(ANSWER_TIMEOUT_MS, () =>
      socket.destroy(new Error(`A client that does not answer is running in ${folder}`)),
    );
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT' || error.code === 'ECONNREFUSED') resolve(false);
      else reject(error);
    });
    socket.on('data', () => resolve(true));
    socket.on('close', () => resolve(false));
    socket.end(JSON.stringify(given));
  });
}

function textList(text: string): string[] {
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
  } catch {
    return [];
  }
}

function listen(folder: string, receive: (given: string[]) => void): Promise<Server | undefined> {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => socket.destroy());
    socket.on('data', (chunk: string) => {
      text += chunk;
      if (text.length > LONGEST_MESSAGE) socket.destroy();
    });
    socket.on('end', () => {
      receive(textList(text));
      socket.end('taken');
    });
  });
  return new Promise((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(undefined);
      else reject(error);
    });
    within(folder, (path) => server.listen(path, () => resolve(server)));
  });
}

/** Undefined when another client took the arguments. */
export async function takeInstanceLock(folder: string, given: string[]): Promise<InstanceLock | undefined> {
  const waiting: string[][] = [];
  let deliver = (arrived: string[]): void => void waiting.push(arrived);
  const socketFile = join(folder, SOCKET_NAME);

  for (;;) {
    if (await handOver(folder, given)) return undefined;
    const wasDead = existsSync(socketFile);
    rmSync(socketFile, { force: true });
    const server = await listen(folder, (arrived) => deliver(arrived));
    if (!server) continue;
    if (wasDead) {
      // Several starts may take over the same dead socket; the last one holds it. The others' servers
      // are left to the end of their process: closing them would delete the holder's socket.
      const own = statSync(socketFile).ino;
      await wait(TAKEOVER_PAUSE_MS);
      if (statSync(socketFile, { throwIfNoEntry: false })?.ino !== own) {
        server.unref();
        continue;
      }
    }
    return {
      onSecondStart(listener) {
        deliver = listener;
        waiting.splice(0).forEach(listener);
      },
      release() {
        within(folder, () => server.close());
      },
    };
  }
}
