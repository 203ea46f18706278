import { on } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { LocalCloudOptions } from '@platform/local-cloud/server';

/** What the thread tells at its start: its address, then that it answers, or why it can't. */
export interface PlatformNews {
  origin?: string;
  accounts?: string;
  error?: string;
}

export interface OwnPlatform {
  origin: string;
  /** Settles once it answers; requests wait until then. */
  ready: Promise<void>;
  close(): Promise<void>;
}

/**
 * Runs the platform in a thread of its own: it loads while the browser starts, and its work never delays
 * what the main process answers to waiting pages.
 */
export async function startOwnPlatform(program: string, options: LocalCloudOptions): Promise<OwnPlatform> {
  const thread = new Worker(program, { workerData: options });
  const ended = new Promise<void>((done) => thread.once('exit', () => done()));
  async function told(name: 'origin' | 'accounts'): Promise<string> {
    for await (const [news] of on(thread, 'message') as AsyncIterable<[PlatformNews]>) {
      if (news.error !== undefined) throw new Error(news.error);
      if (news[name] !== undefined) return news[name];
    }
    throw new Error('The platform ended at its start');
  }
  const ready = told('accounts').then((accounts) => console.log(accounts));
  // A failure before the address is known is told by the call itself.
  ready.catch(() => {});
  return {
    origin: await told('origin'),
    ready,
    async close() {
      thread.postMessage('close');
      await ended;
    },
  };
}
