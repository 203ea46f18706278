import { parentPort, workerData } from 'node:worker_threads';
import { readPages } from './read-pages';

/** Worker program of `readPagesApart`. */

parentPort!.postMessage(await readPages(workerData));
