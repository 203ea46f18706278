/*
 * Checks that the camera's place is kept per live and that unusable stored layouts are ignored.
 * Each entry opens a live with the given settings, restores the layout and reads the camera's
 * rectangle from the status bar module.
 */
import { expect, test } from 'vitest';
import { LocalStore } from '@foundation/settings';
import { useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { placeCamera, restoreLayout } from './kept-layout';

/**
 * The bottom right corner of a 1920 by 1080 picture: 1440 + 480 and 810 + 270.
 */
const USUAL = [1440, 810, 480, 270];

/** Where the camera stands after an entry. */
function comeBack(room_id: string, settings: object) {
  openLive({ room: { room_id }, shell: { settings } });
  restoreLayout();
  const { cameraX, cameraY, cameraWidth, cameraHeight } = useStatusBarModule();
  return [cameraX, cameraY, cameraWidth, cameraHeight];
}

test('a teacher who comes back finds the camera where it stood in this live, and in no other one', () => {
  openLive({ room: { room_id: '1' } });
  placeCamera(2, { width: 640, height: 360 });
  const settings = LocalStore.getData('liveLayout-1');
  // Only position and width are stored, so the height of 360 is worked out again from 640.
  expect(comeBack('1', settings)).toEqual([0, 0, 640, 360]);
  expect(comeBack('2', settings)).toEqual(USUAL);
});

test.each([
  ['is broken', '{'],
  ['is of another kind', [5, 519]],
  ['names a layout that isn’t offered any more', { position: 6, width: 480 }],
  ['would hide the page', { position: 1, width: 1920 }],
])('a stored layout that %s counts for nothing', (_what, stored) => {
  expect(comeBack('1', { 'liveLayout-1': stored })).toEqual(USUAL);
});
