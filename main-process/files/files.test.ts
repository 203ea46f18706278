/*
 * Checks the file helpers on real files: beforeEach builds a temporary tree with an open folder, a
 * secret beside it and links in both directions, and afterEach removes it. The picture tests write
 * into further folders of that tree, and one of them also downloads from a local server. The
 * folder tables pass in platform, home and variables, so their results do not depend on the
 * account that runs them.
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clientFolders, staticFilePath } from './folders';
import { ComposerPictures, savePicture } from './pictures';
import { fileWithin, pathOfFileAddress } from './safe-paths';

/**
 * Enough for checkPicture, which looks only at the first bytes and the size; nothing here decodes
 * it as an image.
 */
const PNG = Buffer.from('89504e470d0a1a0a0000', 'hex');
const PNG_ADDRESS = `data:image/png;base64,${PNG.toString('base64')}`;

let home: string;
let open: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'velmora-'));
  open = join(home, 'open');
  mkdirSync(join(open, 'sub'), { recursive: true });
  // The name starts with "open", so a plain comparison of path beginnings would take its files for
  // files of the open folder.
  mkdirSync(join(home, 'open-not'));
  for (const path of ['secret', 'open/a.png', 'open/sub/b.png', 'open-not/c.png'])
    writeFileSync(join(home, path), PNG);
  // One link leads out of the open folder and one leads into it: what counts is where the target
  // lies, not where the link does.
  symlinkSync(join(home, 'secret'), join(open, 'link'));
  symlinkSync(join(open, 'a.png'), join(home, 'way-in'));
});
afterEach(() => {
  // Undoes the faked Date of the composer test, also when that test fails halfway.
  vi.useRealTimers();
  rmSync(home, { recursive: true });
});

test.each([
  ['open/a.png', true],
  ['open/sub/b.png', true],
  ['way-in', true],
  ['open', false],
  ['open/../secret', false],
  ['open/link', false],
  ['open-not/c.png', false],
  ['open/missing', false],
])('%s lies in the open folder: %s', (path, inside) => {
  // The first folder does not exist; it must be passed over without hiding the match in the
  // second.
  expect(fileWithin([join(home, 'no-folder'), open], join(home, path)) !== undefined).toBe(inside);
});

// Extra slashes after "file:" are reduced to three. An encoded slash makes fileURLToPath throw,
// which comes back as undefined.
test.each([
  ['file:///home/a%20b.png', '/home/a b.png'],
  ['file:////home/a.png', '/home/a.png'],
  ['file:///..%2fetc/passwd', undefined],
  ['/home/a.png', undefined],
])('the file address %s names %s', (address, path) => {
  expect(pathOfFileAddress(address)).toBe(path);
});

test('a picture is saved under its stamp only when both are what they claim', async () => {
  const folder = join(home, 'new', 'virtual');
  expect(await savePicture(folder, 42, PNG_ADDRESS)).toBe(join(folder, '42_upload.png'));
  expect(readFileSync(join(folder, '42_upload.png'))).toEqual(PNG);
  await expect(savePicture(folder, '../42', PNG_ADDRESS)).rejects.toThrow('no number');
  // Labelled as PNG, but the decoded bytes begin like none of the accepted kinds.
  await expect(savePicture(folder, 43, 'data:image/png;base64,PHN2Zz4=')).rejects.toThrow('no picture');
  expect(readdirSync(folder)).toEqual(['42_upload.png']);
});

test('composer pictures are copied from wherever they may come', async () => {
  const server = createServer((request, response) => response.end(request.url === '/a.png' ? PNG : '<html>'));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const web = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const folder = join(home, 'imgDataTemp');
  const pictures = new ComposerPictures(folder, [open], join(open, 'sub'));
  // Only Date is faked, so the server and the download timeout keep working. The clock stands at
  // 1000, which makes all six saves want the same name.
  vi.useFakeTimers({ toFake: ['Date'], now: 1000 });
  const saved = await Promise.all(
    [
      PNG_ADDRESS,
      `${web}/a.png`,
      `file://${open}/a.png`,
      'http://app.localhost/b.png',
      `http://app.localhost/shell/file?path=${open}/a.png&key=1`,
      `http://app.localhost/shell/file?path=file://${open}/a.png&key=1`,
    ].map((source) => pictures.save(source)),
  );
  // The last three are read from disk and still count as 'remote', because the type follows the
  // form of the address: only "file:" gives 'file'.
  expect(saved.map(({ size, type }) => [size, type])).toEqual([
    [PNG.length, 'base64'],
    [PNG.length, 'remote'],
    [PNG.length, 'file'],
    [PNG.length, 'remote'],
    [PNG.length, 'remote'],
    [PNG.length, 'remote'],
  ]);
  // The saves run side by side, so which source gets which stamp is open; only the set of names is
  // certain.
  expect(readdirSync(folder).sort()).toEqual(
    [1000, 1001, 1002, 1003, 1004, 1005].map((stamp) => `${stamp}_upload.png`),
  );

  // A picture that already lies in the composer folder is returned as it is, without a second copy
  // and without a size.
  const own = `file://${saved[0]!.path}`;
  expect(await pictures.save(own)).toEqual({ path: saved[0]!.path, type: 'file' });
  // In the second address the encoded slashes survive URL parsing and are decoded afterwards: from
  // open/sub the path climbs two folders to the existing secret, and fileWithin refuses it.
  for (const foreign of [`file://${home}/secret`, 'http://app.localhost/..%2f..%2fsecret', 'blob:x']) {
    expect(await pictures.save(foreign)).toEqual({ path: '', type: 'others' });
  }
  // The server answers 200 here, so it is the content that gets rejected, not the status.
  await expect(pictures.save(`${web}/page`)).rejects.toThrow('no picture');

  await pictures.clear();
  expect(readdirSync(home)).not.toContain('imgDataTemp');
  server.close();
});

test.each([
  ['darwin', {}, '/me/Library/virtual', '/me/Documents/log'],
  ['linux', {}, '/me/.config/Velmora/virtual', '/me/.config/Velmora/engineLogs'],
  ['linux', { XDG_CONFIG_HOME: '/x' }, '/x/Velmora/virtual', '/x/Velmora/engineLogs'],
  ['win32', { APPDATA: '/app' }, '/app/Velmora/virtual', '/app/liteav/log/Brinvo助手'],
] as const)('folders on %s %j', (platform, variables, backgrounds, engineLogs) => {
  expect(clientFolders(undefined, { platform, home: '/me', variables })).toMatchObject({
    backgrounds,
    engineLogs,
  });
  expect(clientFolders('/d', { platform, home: '/me', variables })).toMatchObject({
    backgrounds: '/d/virtual',
    engineLogs: '/d/engineLogs',
  });
});

// The ending is compared in lower case while the name keeps its own: "JPEG" finds img. An ending
// without an entry, such as mp3, goes to file.
test.each([
  ['bigClass.png', undefined, '/p/static/icons/bigClass.png'],
  ['01_virtual.JPEG', undefined, '/p/static/img/01_virtual.JPEG'],
  ['testspeak.mp3', undefined, '/p/static/file/testspeak.mp3'],
  ['plugin.pkg', 'platformStatic', '/p/plugin.pkg'],
] as const)('static file %s of kind %s', (name, kind, path) => {
  expect(staticFilePath('/p', name, kind)).toBe(path);
});
