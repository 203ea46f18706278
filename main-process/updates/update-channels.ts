/*
 * Answers `checkForUpdate`: it reads the feed's signed release, downloads and unpacks the package
 * if it is newer, and restarts the client when nothing would be interrupted. The steps run
 * strictly in this order, and each throws when it fails; the message handler turns the error into
 * `updateError` for the entrance. `isRunning` keeps a second update out of the download folder
 * that the first one is using.
 */
import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { CLIENT_VERSION } from '@common/pages';
import type { ChannelPart } from '../channel-part';
import type { Client } from '../client';
import { staticFilePath } from '../files/folders';
import { runningUploads } from '../files/running-uploads';
import { compareVersions } from './versions';
import { wait } from '@common/wait';
import { downloadPackage } from './download';
import { checkFeedAddress } from './feed-address';
import { installPackage } from './installed-versions';
import { readRelease, type Release } from './release';

/** Shows 100 % before the client restarts. */
const INSTALL_AFTER_MS = 2000;
/** Progress is repeated at this interval; the update dialog reports a failure after 30 s without it. */
const HEARTBEAT_MS = 5000;
/** 100 % is sent after the package was verified and unpacked. */
const MOST_BEFORE_END = 99;
/**
 * For `latest.json` with its body; the package has a stall limit of its own.
 */
const ANSWER_LIMIT_MS = 30_000;

/** Downloads and installs updates on request of the entrance or a live. */
export function updateChannels(client: Client): ChannelPart {
  const { windows, config, store, folders, programFolder, print } = client;
  let isRunning = false;
  const log = (step: string, detail: unknown = '') => print('error', `--${step}-- ${detail}`);

  async function findRelease(feed: URL): Promise<Release | undefined> {
    const keyFile = staticFilePath(programFolder, 'update-key.pem');
    if (!existsSync(keyFile)) throw new Error('This client was built without a key to check updates with');
    const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
    const answer = await fetch(new URL('latest.json', feed), { signal, redirect: 'error' });
    // A feed without a release counts as "not available" in the log, not as an error.
    if (answer.status === 404) return undefined;
    if (!answer.ok) throw new Error(`The feed answered ${answer.status}`);
    const release = readRelease(await answer.text(), await readFile(keyFile, 'utf8'));
    // An equal version is no update either.
    return compareVersions(release.version, CLIENT_VERSION) > 0 ? release : undefined;
  }

  async function install(feed: URL, release: Release): Promise<void> {
    let percent = 0;
    // Called by the heartbeat too, so the last figure is repeated while unpacking, when no data
    // arrives to report.
    const tell = () => windows.send('entrance', 'updateDownloadProgress', percent);
    const heartbeat = setInterval(tell, HEARTBEAT_MS);
    const folder = join(folders.data, 'updates');
    const archive = join(folder, release.file);
    try {
      // A run that was killed leaves its download.
      await rm(folder, { recursive: true, force: true });
      await mkdir(folder, { recursive: true });
      await downloadPackage(feed, release, archive, (received) => {
        // Rounded down and capped: 41.9 is told as 41, and a complete download as 99.
        const whole = Math.min(MOST_BEFORE_END, Math.floor(received));
        // Many pieces arrive within one percent; only a new figure is worth a message.
        if (whole === percent) return;
        percent = whole;
        tell();
      });
      await installPackage(folders.data, release.version, archive, programFolder);
    } finally {
      // Must end before `update` sends 100, or a late beat would set the dialog back to 99.
      clearInterval(heartbeat);
      // `force`, because a failed download has already deleted its file.
      await rm(archive, { force: true });
    }
  }

  async function update(address: string): Promise<void> {
    log('checking-for-update', address);
    // The user has been asked whether these may end.
    const before = runningUploads(store);
    const feed = checkFeedAddress(address, config.read(['environment', 'platform']));
    const release = await findRelease(feed);
    if (!release) {
      log('update-not-available');
      // The entrance gets the same message as after a failure, so that it doesn't go on waiting.
      return windows.send('entrance', 'updateError');
    }
    log('update-available', release.version);
    await install(feed, release);
    log('update-downloaded', release.version);
    windows.send('entrance', 'updateDownloadProgress', 100);
    await wait(INSTALL_AFTER_MS);
    // Don't interrupt an open room or newer uploads; the next start uses the new version anyway.
    const isUploading = runningUploads(store).some((key) => !before.includes(key));
    if (windows.isFree('bigClass') && windows.isFree('publicClass') && !isUploading) client.end('restart');
  }

  return {
    messages: {
      async checkForUpdate(_sender, address) {
        // Dropped without an answer; the running update goes on sending its progress.
        if (isRunning) return;
        isRunning = true;
        try {
          // A missing address becomes the text "undefined", which is no URL and so ends in
          // `updateError`.
          await update(String(address));
        } catch (error) {
          log('error', error);
          windows.send('entrance', 'updateError');
        } finally {
          isRunning = false;
        }
      },
    },
  };
}
