import { Worker } from 'node:worker_threads';
import type { PageSet } from './drawing';
import type { DocumentFile } from './read-pages';

const LONGEST_WORK_MS = 2 * 60_000;
const MOST_MEMORY_MB = 1024;

/**
 * Reads a document in a worker thread with limits on time and memory: it neither blocks the client nor
 * takes it down. One that hangs computes all the time; one that waits for a busy machine may take longer.
 */
export async function readPagesApart(
  program: string | undefined,
  document: DocumentFile,
  limitMs = LONGEST_WORK_MS,
): Promise<PageSet> {
  if (!program) return (await import('./read-pages')).readPages(document);
  const reader = new Worker(program, {
    workerData: document,
    resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
  });
  const before = process.cpuUsage();
  const timer = setInterval(() => {
    const { user, system } = process.cpuUsage(before);
    if ((user + system) / 1000 >= limitMs / 2) void reader.terminate();
  }, limitMs);
  return new Promise<PageSet>((done, fail) => {
    reader.on('message', done);
    // What the reader of PDF files throws arrives as a plain record.
    reader.on('error', (error) => fail(new Error(error.message)));
    reader.on('exit', () => fail(new Error('reading it took too long')));
  }).finally(() => clearInterval(timer));
}
