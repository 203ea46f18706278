/*
 * Runs storePages on the data this worker was given and posts office runs, progress and begun,
 * then either a result or a problem, to the parent thread.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { onOffice } from './office';
import { problemOf } from './problems';
import type { ReaderMessage } from './store-apart';
import { storePages } from './store-pages';

/** Worker program of `storePagesApart`. */

const post = (message: ReaderMessage) => parentPort!.postMessage(message);

// Registered before the work starts, so no LibreOffice run goes unreported.
onOffice((office) => post({ office }));
try {
  const result = await storePages(
    workerData,
    (progress) => post({ progress }),
    (begun) => post({ begun }),
  );
  post({ result });
} catch (error) {
  post({ problem: problemOf(error), message: (error as Error).message });
}
