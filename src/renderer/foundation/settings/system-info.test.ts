/*
 * Checks the readable texts and percentages that are derived from raw system figures.
 */
import { expect, test } from 'vitest';
import { installFakeShell } from '../testing/fake-shell';
import { SystemInfo } from './system-info';

test('the system as people read it', () => {
  const cpus = [{ model: 'VirtualApple @ 2.50GHz', speed: 2400, times: { idle: 1, total: 2 } }];
  installFakeShell({ system: { type: 'Darwin', cpus, totalMem: 16 * 2 ** 30, freeMem: 4 * 2 ** 30 } });
  // 2400 / 1000 gives "2.40GHz"; 4 of 16 GiB free gives 100 * (1 - 0.25) = 75 percent in use.
  expect(SystemInfo.getSystemInformation()).toMatchObject({
    cpuName: 'VirtualApple @ 2.50GHz',
    cpuSpeed: '2.40GHz',
    memRate: 75,
  });
  expect([SystemInfo.isMac(), SystemInfo.isAppleSilicon()]).toEqual([true, true]);
  expect(SystemInfo.getFileKind('LESSON.MP4')).toBe('mp4');
});
