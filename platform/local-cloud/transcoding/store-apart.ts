import { Worker } from 'node:worker_threads';
import type { ConversionProblem } from '../world/model';
import { isPdf } from './content';
import { endOffice, type OfficeRun } from './office';
import { UnreadableDocument } from './problems';
import type { Progress, StoredDocument } from './store-pages';

export type ReaderMessage =
  | { begun: string }
  | { office: OfficeRun | undefined }
  | { progress: Progress }
  | { result: Progress }
  | { problem: ConversionProblem; message: string };

/** For a page, or for what comes before the first one. */
const LONGEST_WORK_MS = 2 * 60_000;
const MOST_MEMORY_MB = 1024;
/** Pages that are left out because they take too long or too much; each of them may cost minutes. */
const MOST_HOPELESS = 5;

interface Limits {
  limitMs?: number;
  /** Ends the reader, and the LibreOffice that it has begun. */
  signal?: AbortSignal;
}

/**
 * One that hangs computes all the time; one that waits for a busy machine may take longer, and so may LibreOffice, which
 * has a limit of its own.
 */
async function runReader(
  program: string,
  document: StoredDocument,
  tell: (progress: Progress) => void,
  begin: (name: string) => void,
  { limitMs = LONGEST_WORK_MS, signal }: Limits,
): Promise<Progress> {
  signal?.throwIfAborted();
  const reader = new Worker(program, {
    workerData: document,
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
  });
  const tooSlow = isPdf(document.bytes) ? 'tooComplex' : 'tooSlow';
  const end = () => void reader.terminate();
  signal?.addEventListener('abort', end);
  let before = process.cpuUsage();
  let office: OfficeRun | undefined;
  const leaveNothing = () => void (office && endOffice(office));
  process.once('exit', leaveNothing);
  const timer = setInterval(() => {
    if (office) return;
    const { user, system } = process.cpuUsage(before);
    if ((user + system) / 1000 >= limitMs / 2) end();
  }, limitMs);
  return new Promise<Progress>((done, fail) => {
    reader.on('message', (message: ReaderMessage) => {
      if ('result' in message) done(message.result);
      else if ('problem' in message) {
        begin('');
        fail(new UnreadableDocument(message.problem, message.message));
      } else if ('begun' in message) begin(message.begun);
      else if ('office' in message) {
        ({ office } = message);
        before = process.cpuUsage();
      } else {
        before = process.cpuUsage();
        tell(message.progress);
      }
    });
    reader.on('error', ({ code, message }: NodeJS.ErrnoException) =>
      fail(new UnreadableDocument(code === 'ERR_WORKER_OUT_OF_MEMORY' ? tooSlow : 'unknown', message)),
    );
    reader.on('exit', () => fail(new UnreadableDocument(tooSlow, 'reading it took too long')));
  }).finally(() => {
    clearInterval(timer);
    signal?.removeEventListener('abort', end);
    process.off('exit', leaveNothing);
    leaveNothing();
    // What it said last may come after its end.
    reader.removeAllListeners('message');
  });
}

/**
 * Reads a document in a worker thread with limits on time and memory: it neither blocks the client nor takes it down.
 * After a page that stops the reader another one goes on with the next.
 */
export async function storePagesApart(
  program: string | undefined,
  document: StoredDocument,
  tell: (progress: Progress) => void,
  limits: Limits = {},
): Promise<Progress> {
  if (!program) return (await import('./store-pages')).storePages(document, tell);
  const hopeless: string[] = [];
  for (;;) {
    let begun = '';
    const begin = (name: string) => void (begun = name);
    try {
      return await runReader(program, { ...document, hopeless }, tell, begin, limits);
    } catch (error) {
      if (limits.signal?.aborted || !begun || hopeless.length === MOST_HOPELESS) throw error;
      hopeless.push(begun);
    }
  }
}
