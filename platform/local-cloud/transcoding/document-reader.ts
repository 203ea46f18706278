import { parentPort, workerData } from 'node:worker_threads';
import { readPages } from './read-pages';

/** Program of the thread that `readPagesApart` starts. */

parentPort!.postMessage(await readPages(workerData));
