import { Worker } from 'node:worker_threads';
import type { PageSet } from './drawing';
import type { DocumentFile } from './read-pages';

const LONGEST_WORK_MS = 2 * 60_000;
const MOST_MEMORY_MB = 1024;

/**
 * Reads a document in a thread of its own: a long one does not stop the client meanwhile, and one that was
 * made to never end or to fill the memory takes nothing with it.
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
  const timer = setTimeout(() => void reader.terminate(), limitMs);
  return new Promise<PageSet>((done, fail) => {
    reader.on('message', done);
    reader.on('error', fail);
    reader.on('exit', () => fail(new Error('reading it took too long')));
  }).finally(() => clearTimeout(timer));
}
