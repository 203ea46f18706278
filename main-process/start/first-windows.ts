import { privateKeyOf } from '@common/invitation';
import { CLIENT_VERSION } from '@common/pages';
import { wait } from '@common/wait';
import type { Client } from '../client';
import { handleCrashes } from '../crash';
import { textsOf } from '../texts';
import { takeFailedVersion } from '../updates/installed-versions';
import { compareVersions } from '../updates/versions';
import { guardClosing } from '../windows/closing';
import { openRecordingWindow } from '../windows/recording-window';
import { wireRoomWindows } from '../windows/room-events';
import { keepShortcuts } from '../windows/shortcuts';
import type { RunOptions } from './run-client';

/** Logins of older clients are not taken over. */
const OLDEST_LOGIN_VERSION = '1.4.0';
/** The recording page comes after the entrance's first picture, or after this time. */
const RECORDING_PAGE_LIMIT_MS = 5000;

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

async function tellOfUnsaved({ shell, store, windows }: Client): Promise<void> {
  await store.unwritable;
  const { title, notSaved, ok } = textsOf(store);
  const owner = windows.get('bigClass') ?? windows.get('publicClass') ?? windows.get('entrance');
  await shell.messageBox({ title, message: notSaved, buttons: [ok], owner });
}

/** A key store that was locked at the start gives its login once the user has unlocked it. */
function tellOfLogin({ store, windows }: Client): void {
  const token = store.getSingleData('token');
  if (token) windows.send('entrance', 'loginFound', token);
}

/** The entrance, then the hidden page of the recordings. */
export async function openFirstWindows(
  client: Client,
  options: RunOptions,
  keyStore: Promise<void>,
): Promise<void> {
  const { store, windows } = client;
  if (compareVersions(store.getSingleData('sw') ?? '', OLDEST_LOGIN_VERSION) < 0) store.clearData('token');
  store.init(CLIENT_VERSION);
  store.setData({ isRegisterBecomeTeacher: true });
  const isLoggedOut = !store.getSingleData('token');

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
  client.follow(painted.then(() => tellOfUnsaved(client)));
  if (isLoggedOut) client.follow(painted.then(() => keyStore).then(() => tellOfLogin(client)));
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
