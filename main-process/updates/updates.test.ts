/*
 * Runs the update channel against a local test platform, with packages that are zipped and signed
 * here. `publish` puts a release into the platform's feed folder, and `update` sends the channel
 * the address that the platform names and collects what the entrance would hear. Each test has a
 * fresh data folder, which also serves as the program folder, while the feed is shared and
 * overwritten by the next `publish`. The last tests check feed addresses alone.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FileStates } from '@common/file-states';
import { startTestPlatform, type TestPlatform } from '@platform/local-cloud/test-platform';
import type { Client } from '../client';
import { checkFeedAddress } from './feed-address';
import { markBegun, markReady, newerProgram, takeFailedVersion } from './installed-versions';
import { signedText } from './release';
import { updateChannels } from './update-channels';

/**
 * One pair for all tests: `publish` signs with the private half, and the client finds the public
 * one in its static folder.
 */
const { publicKey, privateKey } = generateKeyPairSync('ed25519');

let platform: TestPlatform;
let feedFolder: string;
beforeAll(async () => {
  platform = await startTestPlatform();
  feedFolder = join(platform.cloud.services.dataFolder, 'updates');
  mkdirSync(feedFolder);
});
afterAll(() => platform.close());

let folder: string;
// New for each test, since an installed version left behind would change what `newerProgram`
// finds.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'update-'));
  mkdirSync(join(folder, 'static', 'file'), { recursive: true });
  writeFileSync(
    join(folder, 'static', 'file', 'update-key.pem'),
    publicKey.export({ type: 'spki', format: 'pem' }),
  );
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

function publish(version: string, files: Record<string, string>, change: object = {}): void {
  const content = zipSync(
    Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])),
  );
  const sha512 = createHash('sha512').update(content).digest('hex');
  const release = { version, file: 'client.zip', size: content.length, sha512 };
  // Signs the same text that `readRelease` rebuilds from the fields.
  const signature = sign(null, Buffer.from(signedText(release)), privateKey).toString('base64');
  writeFileSync(join(feedFolder, release.file), content);
  // `change` is laid over the release after signing, so the signature still belongs to the
  // original values.
  writeFileSync(join(feedFolder, 'latest.json'), JSON.stringify({ ...release, signature, ...change }));
}

/** What the course home hears of an update, and how the client's run ends. */
async function update({ isTeaching = false, uploadsAfter = ['1'] } = {}) {
  // Messages and the end of the run share one list, which shows their order.
  const sent: unknown[][] = [];
  // `uploadsAfter` applies once 100 was the last message. The channel's first look at the uploads
  // therefore finds `1`, and its second one, before the restart, the new list.
  const uploads = () => (sent.at(-1)?.[1] === 100 ? uploadsAfter : ['1']);
  // Each listed key reads as an upload in progress.
  const settingOf = (key: string) => (key === 'file_key_list' ? uploads() : { state: FileStates.UPLOADING });
  const client = {
    windows: {
      // The page's name is dropped; an entry is the event with its values.
      send: (_page: string, ...message: unknown[]) => void sent.push(message),
      isFree: (page: string) => page !== 'bigClass' || !isTeaching,
    },
    config: { read: () => ({ platform: platform.cloud.origin }) },
    store: { getSingleData: settingOf },
    folders: { data: folder },
    programFolder: folder,
    print: () => undefined,
    // An entry of its own, so a restart shows as the last one.
    end: (how: string) => void sent.push([how]),
  } as unknown as Client;
  const { url } = await platform.guest.get('client/qv.big_class.client.check_version');
  await updateChannels(client).messages!.checkForUpdate!(undefined as never, url);
  return sent;
}

/**
 * Only looked for and read here, never run, so any text will do.
 */
const PROGRAM = { 'dist/main.js': 'new program' };

test('a signed newer version is installed beside this one, and the client starts anew', async () => {
  publish('1.11.0', PROGRAM);
  const news = await platform.guest.get('client/qv.big_class.client.check_version', {}, { sw: '1.10.15' });
  expect(news).toMatchObject({ is_update: 1, version: '1.11.0' });
  expect((await update()).slice(-2)).toEqual([['updateDownloadProgress', 100], ['restart']]);
  expect(readFileSync(newerProgram(folder)!, 'utf8')).toBe('new program');
  // The archive is gone, while its folder may stay.
  expect(readdirSync(join(folder, 'updates'))).toEqual([]);
});

test('a version that began and never became ready is passed over, and told of once', async () => {
  // Both stay installed side by side, so there is an older one to fall back to.
  for (const version of ['1.11.0', '1.12.0']) {
    publish(version, PROGRAM);
    await update();
  }
  const folderOf = (version: string) => join(folder, 'versions', version);
  markBegun(folderOf('1.12.0'));
  expect(newerProgram(folder)).toContain('1.11.0');
  // The first call marks the version as told, and the second finds nothing else to report.
  expect([takeFailedVersion(folder), takeFailedVersion(folder)]).toEqual(['1.12.0', undefined]);
  // Telling the user doesn't lift the mark: the failed version stays passed over.
  expect(newerProgram(folder)).toContain('1.11.0');
  markReady(folderOf('1.12.0'));
  // Without its mark the newest version comes first again.
  expect(newerProgram(folder)).toContain('1.12.0');
});

test.each([
  ['an open class', { isTeaching: true }],
  ['an upload that began after it', { uploadsAfter: ['1', '2'] }],
])('no update interrupts %s', async (_what, state) => {
  publish('1.11.0', PROGRAM);
  // No `restart` follows the 100, yet the version is installed for the next start.
  expect((await update(state)).at(-1)).toEqual(['updateDownloadProgress', 100]);
  expect(newerProgram(folder)).toBeDefined();
});

test.each([
  ['has another content than the signed one', '1.11.0', PROGRAM, { sha512: '0'.repeat(128) }],
  ['is longer than announced', '1.11.0', PROGRAM, { size: 5 }],
  ['is signed by somebody else', '1.11.0', PROGRAM, { signature: Buffer.alloc(64).toString('base64') }],
  ['writes outside its folder', '1.11.0', { ...PROGRAM, '../../outside.js': '' }, {}],
  ['holds no program', '1.11.0', { 'readme.txt': '' }, {}],
  ['is older', '1.9.99', PROGRAM, {}],
])(
  'a package that %s is not installed, and the course home hears of it',
  async (_why, version, files, change) => {
    publish(version, files, change);
    // Being the last entry, it also shows that no restart followed.
    expect((await update()).at(-1)).toEqual(['updateError']);
    expect(newerProgram(folder)).toBeUndefined();
    // From `versions/1.11.0.part`, two folders up is the data folder itself, so this is where the
    // entry would land.
    expect(existsSync(join(folder, 'outside.js'))).toBe(false);
    const left = readdirSync(folder, { recursive: true }).map(String);
    // A failure halfway through unpacking must not leave its temporary folder.
    expect(left.filter((name) => name.includes('.part'))).toEqual([]);
  },
);

// The loopback address may use http but names a host and port that the environment doesn't have.
test.each([
  ['https://class.velmora.example/updates', true],
  ['http://class.velmora.example/updates', false],
  ['https://elsewhere.example/updates', false],
  ['http://127.0.0.1:1/updates', false],
  ['file:///tmp/updates', false],
  ['', false],
])('the feed %s is taken: %s', (address, isTaken) => {
  // Wrapped in a function, so that `toThrow` can catch the error.
  const check = () => checkFeedAddress(address, { environment: 'current' });
  if (isTaken) expect(check().href).toBe(`${address}/`);
  else expect(check).toThrow('No updates');
});
