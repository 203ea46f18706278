import { readFileSync, rmSync, statSync } from 'node:fs';
import { mkdir, rm, utimes, writeFile } from 'node:fs/promises';
import { createConnection, createServer, type Socket } from 'node:net';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

export interface Instance {
  /** false: the running client has taken the arguments, this process can end. */
  readonly first: boolean;
  /**
   * Hears the arguments of each later start. While nobody listens such a start waits, and becomes the
   * first itself when this one is released.
   */
  onSecond(listener: ((args: string[]) => void) | undefined): void;
  release(): Promise<void>;
}

const SOCKET = 'instance.sock';
const LOCK = 'instance.lock';
/** A client may still be starting, or ending. */
const ANSWER_LIMIT_MS = 20_000;
const LOCK_CHECK_MS = 20;
/** Heartbeat interval of the lock file. */
const SIGN_OF_LIFE_MS = 500;
const LONGEST_SILENCE_MS = 6 * SIGN_OF_LIFE_MS;
/** Delay before a waiting start tells the user why. */
const TELL_AFTER_MS = 1000;
/** Arguments are short; a longer message comes from no client. */
const ARGUMENTS_LIMIT = 1_000_000;

/** One client for each data folder: the first holds a local socket there, a later one hands over and ends. */
export async function claimInstance(
  dataFolder: string,
  args: string[],
  tell: (text: string) => void = () => {},
): Promise<Instance> {
  const folder = resolve(dataFolder);
  await mkdir(folder, { recursive: true });
  const address = await socketAddress(folder);
  const timer = setTimeout(
    () => tell('Waiting for another client that starts or ends in the same data folder …'),
    TELL_AFTER_MS,
  );
  try {
    // Two starts at once must not both take over a dead socket.
    return await withLock(join(folder, LOCK), async () => {
      if (await handOver(folder, address, args)) return { first: false, onSecond() {}, async release() {} };
      await rm(join(folder, SOCKET), { force: true });
      return listenForOthers(folder, address);
    });
  } finally {
    clearTimeout(timer);
  }
}

async function socketAddress(folder: string): Promise<string> {
  if (process.platform !== 'win32') return SOCKET;
  // Loaded here, since it would slow every other start down.
  const { createHash } = await import('node:crypto');
  return `\\\\.\\pipe\\client-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
}

/**
 * Runs `action` in the socket's folder: its address is relative, because systems limit it to about 100
 * characters. Both `listen` and `connect` resolve it before `action` returns.
 */
function inFolder<Result>(folder: string, action: () => Result): Result {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return action();
  } finally {
    process.chdir(before);
  }
}

async function withLock<Result>(path: string, action: () => Promise<Result>): Promise<Result> {
  let lastSign = '';
  let silentSince = 0;
  while (!(await writeFile(path, String(process.pid), { flag: 'wx' }).then(() => true, isLockedDespite))) {
    // Heartbeat: any change of the modification time counts; its value does not, because clocks can be set
    // back.
    const { holder, sign } = readLock(path);
    if (sign !== lastSign) silentSince = performance.now();
    lastSign = sign;
    const isSilent = performance.now() - silentSince > LONGEST_SILENCE_MS;
    // Stale lock of a killed process. Its process id may be reused, so silence alone is enough.
    if (sign && (isSilent || (holder && !isRunning(holder)))) rmSync(path, { force: true });
    else await wait(LOCK_CHECK_MS);
  }
  const signs = setInterval(() => {
    const now = new Date();
    utimes(path, now, now).catch(() => {});
  }, SIGN_OF_LIFE_MS);
  try {
    return await action();
  } finally {
    clearInterval(signs);
    await rm(path, { force: true });
  }
}

/** Synchronous, so that no other start can replace the file between check and removal. */
function readLock(path: string): { holder: number; sign: string } {
  try {
    const { mtimeMs, ino } = statSync(path);
    return { holder: Number(readFileSync(path, 'utf8')), sign: `${ino} ${mtimeMs}` };
  } catch {
    return { holder: 0, sign: '' };
  }
}

function isLockedDespite(error: NodeJS.ErrnoException): boolean {
  // A full disk takes the file without its content, and its signs of life are enough.
  if (error.code === 'ENOSPC') return true;
  if (error.code !== 'EEXIST') throw error;
  return false;
}

function isRunning(id: number): boolean {
  try {
    process.kill(id, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** true when a running client has confirmed that it got the arguments. */
function handOver(folder: string, address: string, args: string[]): Promise<boolean> {
  return new Promise((done, fail) => {
    const socket = inFolder(folder, () => createConnection(address));
    socket.setTimeout(ANSWER_LIMIT_MS, () => {
      fail(new Error('Another client runs in this data folder and does not answer'));
      socket.destroy();
    });
    socket.on('connect', () => socket.end(JSON.stringify(args)));
    socket.on('data', () => done(true));
    socket.on('error', () => done(false));
    socket.on('close', () => done(false));
  });
}

async function listenForOthers(folder: string, address: string): Promise<Instance> {
  /** Later starts with their arguments, or without while these are on their way. */
  const waiting = new Map<Socket, string[] | undefined>();
  let tell: ((args: string[]) => void) | undefined;
  function takeOver(): void {
    if (!tell) return;
    for (const [socket, args] of waiting) {
      if (!args) continue;
      waiting.delete(socket);
      socket.end('taken');
      tell(args);
    }
  }
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    waiting.set(socket, undefined);
    socket.on('close', () => waiting.delete(socket));
    readArguments(socket, (args) => {
      waiting.set(socket, args);
      takeOver();
    });
  });
  await new Promise<void>((done, fail) => {
    server.once('error', fail);
    inFolder(folder, () => server.listen(address, done));
  });
  server.unref();
  return {
    first: true,
    onSecond(listener) {
      tell = listener;
      takeOver();
    },
    release() {
      // Node removes the socket's file itself, before the waiting starts look for it.
      const closed = inFolder(folder, () => new Promise<void>((done) => server.close(() => done())));
      for (const socket of waiting.keys()) socket.destroy();
      return closed;
    },
  };
}

function readArguments(socket: Socket, done: (args: string[]) => void): void {
  let text = '';
  socket.setEncoding('utf8');
  socket.on('error', () => {});
  socket.on('data', (piece: string) => {
    text += piece;
    if (text.length > ARGUMENTS_LIMIT) socket.destroy();
  });
  socket.on('end', () => {
    const args: unknown = parse(text);
    if (!Array.isArray(args) || !args.every((one) => typeof one === 'string')) return socket.destroy();
    done(args);
  });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
