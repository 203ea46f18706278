import { release, type } from 'node:os';
import { privateKeyOf } from '@common/invitation';
import { CLIENT_VERSION } from '@common/pages';
import type { Instance } from '@platform/shell';
import type { Client } from '../client';
import type { Outcome } from '../core';
import { handleCrashes } from '../crash';
import { LocalStore } from '../settings/local-store';
import { textsOf } from '../texts';
import { takeFailedVersion } from '../updates/installed-versions';
import { wait } from '@common/wait';
import { guardClosing } from '../windows/closing';
import { openRecordingWindow } from '../windows/recording-window';
import { wireRoomWindows } from '../windows/room-events';
import { keepShortcuts } from '../windows/shortcuts';
import { createClient, type ClientOptions } from './create-client';
import { compareVersions } from '../updates/versions';

/** Logins of older clients are not taken over. */
const OLDEST_LOGIN_VERSION = '1.4.0';
/** The recording page comes after the entrance's first picture, or after this time. */
const RECORDING_PAGE_LIMIT_MS = 5000;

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

/** Stores the invitation and tells the entrance, when its user could follow it now. */
function acceptLink({ store, windows }: Client, link = ''): void {
  const privateKey = privateKeyOf(link);
  if (!privateKey) return;
  store.setData({ privateKey });
  const isBusy = !windows.isFree('bigClass') || !windows.isFree('publicClass');
  if (store.getSingleData('token') && !isBusy) {
    windows.send('entrance', 'becomeTeacherEnterLive', { result: { privateKey } });
  }
}

async function tellOfCrash({ shell, store, windows }: Client): Promise<void> {
  const { title, reopened, ok } = textsOf(store);
  await shell.messageBox({ title, message: reopened, buttons: [ok], owner: windows.get('entrance') });
}

async function tellOfFailedUpdate({ shell, store, windows, folders }: Client): Promise<void> {
  const version = takeFailedVersion(folders.data);
  if (!version) return;
  const { title, updateFailed, ok } = textsOf(store);
  const message = updateFailed.replace('{version}', version);
  await shell.messageBox({ title, message, buttons: [ok], owner: windows.get('entrance') });
}

async function openFirstWindows(client: Client, options: RunOptions): Promise<void> {
  const { store, windows } = client;
  if (compareVersions(store.getSingleData('sw') ?? '', OLDEST_LOGIN_VERSION) < 0) store.clearData('token');
  store.init(CLIENT_VERSION);
  store.setData({ isRegisterBecomeTeacher: true });

  guardClosing(client);
  wireRoomWindows(client);
  handleCrashes(client);
  keepShortcuts(client);
  client.shell.on('resume', () => windows.send('entrance', 'screenReload'));
  const painted = new Promise<void>((done) => {
    windows.on('opened', (page, window) => page === 'entrance' && window.on('ready', done));
  });
  await windows.createWindow('entrance');
  if (!windows.get('entrance')) throw new Error('The entrance page is missing; build the client again');
  // The window is open, but its page may still be loading.
  client.follow(painted.then(options.onReady));
  client.follow(painted.then(() => tellOfFailedUpdate(client)));
  if (options.isAfterCrash) client.follow(painted.then(() => tellOfCrash(client)));
  acceptLink(client, options.deepLink);
  options.instance.onSecond((given) => {
    acceptLink(client, given.at(-1));
    client.follow(windows.focus('publicClass'));
  });
  // Deferred, so that a second page does not slow the entrance down.
  await Promise.race([painted, wait(RECORDING_PAGE_LIMIT_MS)]);
  await openRecordingWindow(client);
}

/** From the first window to the last; settles when the browser has ended and everything is stored. */
export async function runClient(options: RunOptions): Promise<Outcome> {
  const store = openStore(options);
  let end!: Client['end'];
  const ended = new Promise<Outcome>((resolve) => (end = resolve));
  const [client] = await Promise.all([createClient({ ...options, store, end }), store.openKeyStore()]);
  try {
    client.shell.on('ended', (crash) => crash || end('quit'));
    options.stop.addEventListener('abort', () => {
      client.recordingUpload.changed(false);
      end('quit');
    });
    const devTools = client.shell.devToolsAddress();
    if (devTools) options.onDevTools(devTools);
    if (options.stop.aborted) return 'quit';
    // A browser that ends meanwhile leaves its windows unopened.
    return await Promise.race([ended, openFirstWindows(client, options).then(() => ended)]);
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
