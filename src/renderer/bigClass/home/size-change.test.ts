// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { useScreenShareModule } from '@classroom/store';
import { openClass, OWN_ID } from '../testing/open-class';
import { useSizeChange } from './use-size-change';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The own user is named as the one who shares at the start and at the end alike. Waiting for
 * `nextTick` lets watchers of the store run before the test looks.
 */
async function share(isSharing: boolean): Promise<void> {
  useScreenShareModule().commit('updateCurrentSharingUserId', OWN_ID);
  useScreenShareModule().commit('updateCurrentIsSharing', isSharing);
  await nextTick();
}
function resize(height: number): void {
  // The height has to be in place before the event, because listeners run during the dispatch.
  vi.stubGlobal('innerHeight', height);
  window.dispatchEvent(new Event('resize'));
}

test('the room shows itself only in a window of the right size', async () => {
  const { shell, enter } = openClass();
  const { value: isChanging, leave } = enter(() => ({ value: useSizeChange() }));
  await share(true);
  // The window is no longer maximised, and not small yet.
  resize(810);
  expect(isChanging.value).toBe(true);
  resize(90);
  expect(isChanging.value).toBe(false);
  // Another source is being chosen.
  resize(630);
  // Time alone must not end the change once the window has grown again: after a minute at 630 it
  // still lasts, until the height is 90.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(isChanging.value).toBe(true);
  resize(90);
  expect(isChanging.value).toBe(false);

  // With the change announced by the shell, the end of the share isn't enough: the room waits for
  // `screen-share` with false.
  shell.receive('sizeChanges');
  await share(false);
  expect(isChanging.value).toBe(true);
  shell.receive('screen-share', [false]);
  expect(isChanging.value).toBe(false);

  await share(true);
  // No resize comes this time, and yet the room must be there after three seconds.
  await vi.advanceTimersByTimeAsync(3000);
  expect(isChanging.value).toBe(false);
  leave();
});
