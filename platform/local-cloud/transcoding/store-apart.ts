import { Worker } from 'node:worker_threads';
import type { ConversionProblem } from '../world/model';
import { UnreadableDocument } from './problems';
import type { Progress, StoredDocument } from './store-pages';

export type ReaderMessage =
  { progress: Progress } | { result: Progress } | { problem: ConversionProblem; message: string };

/** For a page, or for what comes before the first one. */
const LONGEST_WORK_MS = 2 * 60_000;
const MOST_MEMORY_MB = 1024;

/**
 * Reads a document in a worker thread with limits on time and memory: it neither blocks the client nor
 * takes it down. One that hangs computes all the time; one that waits for a busy machine may take longer.
 */
export async function storePagesApart(
  program: string | undefined,
  document: StoredDocument,
  tell: (progress: Progress) => void,
  limitMs = LONGEST_WORK_MS,
): Promise<Progress> {
  if (!program) return (await import('./store-pages')).storePages(document, tell);
  const reader = new Worker(program, {
    workerData: document,
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
  });
  let before = process.cpuUsage();
  const timer = setInterval(() => {
    const { user, system } = process.cpuUsage(before);
    if ((user + system) / 1000 >= limitMs / 2) void reader.terminate();
  }, limitMs);
  return new Promise<Progress>((done, fail) => {
    reader.on('message', (message: ReaderMessage) => {
      if ('result' in message) done(message.result);
      else if ('problem' in message) fail(new UnreadableDocument(message.problem, message.message));
      else {
        before = process.cpuUsage();
        tell(message.progress);
      }
    });
    reader.on('error', (error) => fail(new UnreadableDocument('unknown', error.message)));
    reader.on('exit', () => fail(new UnreadableDocument('tooSlow', 'reading it took too long')));
  }).finally(() => {
    clearInterval(timer);
    // What it said last may come after its end.
    reader.removeAllListeners('message');
  });
}
