/*
 * Tests Robot with two drivers, the X11 one with a script in place of its tool and the journal,
 * which both leave their commands in a file that the tests read back.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RobotCommands } from '@common/remote-control';
import { createJournal } from './driver';
import { Robot } from './robot';
import { startX11Driver } from './x11-driver';

const SCREEN = { x: 1024, y: 100, width: 1920, height: 1080 };
/**
 * The picture has the screen's shape, so there are no black edges and lengths grow three times:
 * this point is 960, 540 on the screen.
 */
const MIDDLE = { clientX: 320, clientY: 180, video: { width: 640, height: 360 } };

let folder: string;
let path: string;
const written = () => readFileSync(path, 'utf8').trim().split('\n');
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  path = join(folder, 'commands');
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test.skipIf(process.platform === 'win32')('a click lands on the main screen beside another one', async () => {
  // Only the call with a dash copies its input; the final colon lets the driver's first check call
  // succeed as well.
  writeFileSync(join(folder, 'xdotool'), `#!/bin/sh\n[ "$1" = - ] && cat > "${path}"; :\n`, { mode: 0o700 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const robot = new Robot(await startX11Driver(() => SCREEN));
  robot.obey(RobotCommands.LEFT_CLICK, MIDDLE);
  robot.end();
  // The screen's corner is added: 1024 + 960 and 100 + 540.
  await vi.waitFor(() => expect(written()).toEqual(['mousemove 1984 640', 'click 1']));
});

test('a button does not stay pressed when nothing more is heard of the helper', () => {
  vi.useFakeTimers();
  const robot = new Robot(createJournal(path, () => SCREEN));
  robot.obey(RobotCommands.PRESS, MIDDLE);
  vi.advanceTimersByTime(9000);
  robot.obey(RobotCommands.DRAG, MIDDLE);
  vi.advanceTimersByTime(9000);
  expect(written()).not.toContain('["release"]');
  vi.advanceTimersByTime(9000);
  // The drag at 9 seconds starts the ten anew, so the release is due at 19: not yet at 18, done by
  // 27.
  expect(written()).toContain('["release"]');
});
