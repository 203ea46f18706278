import { createHash } from 'node:crypto';
import { lstat, mkdir, open, rm, stat } from 'node:fs/promises';
import { createConnection, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

export interface Instance {
  /** false: the running client has taken the arguments, this process can end. */
  readonly first: boolean;
  /** Hears the arguments of each later start, those that came before it was set included. */
  onSecond(listener: (args: string[]) => void): void;
  release(): Promise<void>;
}

/** Systems cut the address of a local socket at about this length. */
const SOCKET_PATH_LIMIT = 100;
const CLAIM_LIMIT_MS = 5000;
/** Arguments are short; whoever sends more is no client. */
const ARGUMENTS_LIMIT = 1_000_000;

/** One client for each data folder: the first holds a local socket there, a later one hands over and ends. */
export async function claimInstance(dataFolder: string, args: string[]): Promise<Instance> {
  const folder = resolve(dataFolder);
  await mkdir(folder, { recursive: true });
  const address = await socketAddress(folder);
  // Two starts at once must not both take over a dead socket.
  return withLock(join(folder, 'instance.lock'), async () => {
    if (await handOver(address, args)) return { first: false, onSecond() {}, async release() {} };
    if (process.platform !== 'win32') await rm(address, { force: true });
    return listenForOthers(address);
  });
}

async function socketAddress(folder: string): Promise<string> {
  const mark = createHash('sha256').update(folder).digest('hex').slice(0, 24);
  if (process.platform === 'win32') return `\\\\.\\pipe\\client-${mark}`;
  const inside = join(folder, 'instance.sock');
  if (Buffer.byteLength(inside) <= SOCKET_PATH_LIMIT) return inside;
  // Links carry keys, so another user must not be able to wait for them in a shared folder.
  const own = join(tmpdir(), `client-${process.getuid?.()}`);
  await mkdir(own, { recursive: true, mode: 0o700 });
  const found = await lstat(own);
  if (!found.isDirectory() || found.uid !== process.getuid?.() || (found.mode & 0o077) !== 0) {
    throw new Error(`${own} belongs to somebody else or is open to others`);
  }
  return join(own, `${mark}.sock`);
}

async function withLock<Result>(path: string, action: () => Promise<Result>): Promise<Result> {
  for (;;) {
    const file = await open(path, 'wx').catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'EEXIST') throw error;
    });
    if (file) {
      await file.close();
      try {
        return await action();
      } finally {
        await rm(path, { force: true });
      }
    }
    const taken = await stat(path).catch(() => undefined);
    // Left behind by a start that was killed.
    if (taken && Date.now() - taken.mtimeMs > 2 * CLAIM_LIMIT_MS) await rm(path, { force: true });
    else await wait(20);
  }
}

/** true when a running client has confirmed that it got the arguments. */
function handOver(address: string, args: string[]): Promise<boolean> {
  return new Promise((done, fail) => {
    const socket = createConnection(address);
    socket.setTimeout(CLAIM_LIMIT_MS, () => {
      fail(new Error('Another client runs in this data folder and does not answer'));
      socket.destroy();
    });
    socket.on('connect', () => socket.end(JSON.stringify(args)));
    socket.on('data', () => done(true));
    socket.on('error', () => done(false));
    socket.on('close', () => done(false));
  });
}

async function listenForOthers(address: string): Promise<Instance> {
  const early: string[][] = [];
  let tell: (args: string[]) => void = (args) => void early.push(args);
  const server = createServer({ allowHalfOpen: true }, (socket) =>
    readArguments(socket, (args) => tell(args)),
  );
  await new Promise<void>((done, fail) => {
    server.once('error', fail);
    server.listen(address, done);
  });
  server.unref();
  return {
    first: true,
    onSecond(listener) {
      tell = listener;
      early.splice(0).forEach(listener);
    },
    release: () => closeServer(server),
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
    socket.end('taken');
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

/** Node removes the socket's file itself. */
function closeServer(server: Server): Promise<void> {
  return new Promise((done) => server.close(() => done()));
}
