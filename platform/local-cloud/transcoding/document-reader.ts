import { parentPort, workerData } from 'node:worker_threads';
import { readPages } from './read-pages';

/** Program of the thread that `readPagesApart` starts. */

const { name, suffix, bytes } = workerData;
parentPort!.postMessage(await readPages(name, suffix, bytes));
