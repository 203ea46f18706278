import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { userDownloads } from './downloads';

test('downloads go where the desktop keeps them', () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  vi.stubEnv('XDG_CONFIG_HOME', '');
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
