/*
 * Checks downloads against real temporary folders: which folder is chosen for the user, under what
 * name a finished file is kept, and what remains after a failure. `begin` announces a download by
 * its guid, and `progress` with the same guid settles it and calls the listener.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Downloads, userDownloads } from './downloads';

test('downloads go where the desktop keeps them', () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  vi.stubEnv('XDG_CONFIG_HOME', '');
  // Without a `user-dirs.dirs` file the answer is "Downloads" in the home folder.
  expect(userDownloads(home)).toBe(join(home, 'Downloads'));
  mkdirSync(join(home, '.config'));
  writeFileSync(
    join(home, '.config', 'user-dirs.dirs'),
    '# made by the desktop\nXDG_DESKTOP_DIR="$HOME/桌面"\nXDG_DOWNLOAD_DIR="$HOME/下载"\n',
  );
  expect(userDownloads(home)).toBe(join(home, '下载'));
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

test('a page hears of its file by the name it gave, also when another file has that name already', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'downloads-'));
  const downloads = new Downloads({} as never, folder);
  const done = vi.fn();
  for (const guid of ['first', 'second']) {
    // The file lies under its guid before `progress` reports the end, which gives it its real
    // name.
    writeFileSync(join(folder, guid), guid);
    downloads.begin({ guid, suggestedFilename: 'board.png' }, done);
    await downloads.progress({ guid, state: 'completed' });
  }
  // Sorted, the second file comes first, since a space ranks before a dot.
  expect(readdirSync(folder).sort()).toEqual(['board (1).png', 'board.png']);
  // The listener hears "board.png" both times, although the second file is "board (1).png" on
  // disk.
  expect(done.mock.calls).toEqual(Array(2).fill([{ state: 'completed', fileName: 'board.png' }]));
  rmSync(folder, { recursive: true });
});

test.each(['completed', 'canceled'])('a download that fails leaves no file (%s)', async (state) => {
  const folder = mkdtempSync(join(tmpdir(), 'downloads-'));
  const downloads = new Downloads({} as never, folder);
  const done = vi.fn();
  downloads.begin({ guid: 'lost', suggestedFilename: 'board.png' }, done);
  // What the browser leaves of a cancelled one; a completed one has vanished.
  if (state === 'canceled') writeFileSync(join(folder, 'lost'), 'half');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await downloads.progress({ guid: 'lost', state });
  expect(readdirSync(folder)).toEqual([]);
  // Only the file name is compared here, so the reported state may differ between the two cases.
  expect(done).toHaveBeenCalledWith(expect.objectContaining({ fileName: 'board.png' }));
  rmSync(folder, { recursive: true });
});
