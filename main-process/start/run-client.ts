import { release, type } from 'node:os';
import { wait } from '@common/wait';
import type { Instance } from '@platform/shell';
import type { Client } from '../client';
import type { Outcome } from '../core';
import { LocalStore } from '../settings/local-store';
import { createClient, type ClientOptions } from './create-client';

export interface RunOptions extends Omit<ClientOptions, 'store' | 'end'> {
  deepLink?: string;
  instance: Instance;
  /** The run before this one was ended by a crash of the browser. */
  isAfterCrash?: boolean;
  /** Ends the run whatever its windows say. */
  stop: AbortSignal;
  onDevTools(address: string): void;
  onReady(): void;
}

function openStore({ folders, print }: RunOptions): LocalStore {
  const store = new LocalStore(folders.data, print);
  const isWindows7 = type() === 'Windows_NT' && release().startsWith('6.1');
  if (isWindows7) store.setData({ isDisableGPU: 1 });
  return store;
}

/** So long the first window waits for the login; a locked key ring asks its user first. */
const KEY_STORE_PATIENCE_MS = 500;

/** From the first window to the last; settles when the browser has ended and everything is stored. */
export async function runClient(options: RunOptions): Promise<Outcome> {
  const store = openStore(options);
  let end!: Client['end'];
  const ended = new Promise<Outcome>((resolve) => (end = resolve));
  const created = Promise.all([createClient({ ...options, store, end }), import('./first-windows')]);
  const keyStore = store.openKeyStore();
  const patience = wait(KEY_STORE_PATIENCE_MS);
  const [client, { openFirstWindows }] = await created.catch(async (error) => {
    await store.close();
    throw error;
  });
  try {
    client.shell.on('ended', (crash) => crash || end('quit'));
    options.stop.addEventListener('abort', () => {
      client.recordingUpload.changed(false);
      end('quit');
    });
    const devTools = client.shell.devToolsAddress();
    if (devTools) options.onDevTools(devTools);
    if (options.stop.aborted) return 'quit';
    const isLate = await Promise.race([keyStore, ended, patience.then(() => true)]);
    if (isLate === true)
      options.print('warn', 'The key store has not answered yet: until then a login is not encrypted');
    // A browser that ends meanwhile leaves its windows unopened.
    return await Promise.race([ended, openFirstWindows(client, options, keyStore).then(() => ended)]);
  } finally {
    // Later starts wait for the next run.
    options.instance.onSecond(undefined);
    await client.recordingUpload.finish(client);
    // Windows that end with the browser are no longer a reason to open others.
    client.windows.removeAllListeners();
    await client.shell.quit();
    await store.close();
  }
}
