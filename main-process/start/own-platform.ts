import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { LocalCloudOptions } from '@platform/local-cloud/server';

export interface OwnPlatform {
  origin: string;
  close(): Promise<void>;
}

/**
 * Runs the platform in a thread of its own: it loads while the browser starts, and its work never delays
 * what the main process answers to waiting pages.
 */
export async function startOwnPlatform(program: string, options: LocalCloudOptions): Promise<OwnPlatform> {
  const thread = new Worker(program, { workerData: options });
  const ended = new Promise<void>((done) => thread.once('exit', () => done()));
  const [answer] = (await once(thread, 'message')) as [{ origin: string; accounts: string; error?: string }];
  if (answer.error !== undefined) throw new Error(answer.error);
  console.log(answer.accounts);
  return {
    origin: answer.origin,
    async close() {
      thread.postMessage('close');
      await ended;
    },
  };
}
