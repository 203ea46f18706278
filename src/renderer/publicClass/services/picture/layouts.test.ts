// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, SILENCE } from '@foundation/testing/page-stage';
import { useStatusBarModule } from '../../store';
import { LIVE, openLive, OWN_ID, teacher } from '../../testing/open-live';
import { LiveLayouts } from './layouts';

/**
 * While this is set, every update_template request throws it; undefined lets the request succeed.
 */
let failure: unknown;
let layouts: LiveLayouts;
/** What stands beside the cameras in each layout that the server was sent. */
let sent: () => string[];

beforeEach(() => {
  vi.useFakeTimers();
  const answer = () => {
    if (failure) throw failure;
  };
  const live = openLive({
    users: [teacher(OWN_ID)],
    answers: { [`${LIVE}v2/update_template`]: answer },
  });
  layouts = new LiveLayouts(live.services);
  sent = () => live.asked(`${LIVE}v2/update_template`).map(({ append_stream }) => append_stream!);
});
afterEach(() => void vi.useRealTimers());

test('layouts that follow each other without a network arrive as the last one, and none of them has failed', async () => {
  failure = SILENCE;
  const updates = (['board', undefined, 'course'] as const).map((shared) => {
    useStatusBarModule().shared = shared;
    return layouts.send();
  });
  await vi.advanceTimersByTimeAsync(4000);
  failure = undefined;
  await vi.advanceTimersByTimeAsync(3000);
  // Rejects if any of the three sends has failed, which is the second half of what the test
  // claims.
  await Promise.all(updates);
  // The layout is read when a request goes out, not when send() is called, so the last one carries
  // 'course' and its '1'.
  expect(sent().at(-1)).toBe('1');
});

test('a layout that the server refuses is sent again later, as it is by then', async () => {
  const bar = useStatusBarModule();
  bar.shared = 'board';
  failure = refusal(1, 'Not now');
  await expect(layouts.send()).rejects.toThrow('Not now');
  // Changed between refusal and repeat: a repeat of the stored request would bring '1' again
  // instead of '0'.
  bar.shared = undefined;
  failure = undefined;
  // The repeat waits on a timer of SETTLED_MS, which the fake clock has to pass.
  await vi.advanceTimersByTimeAsync(3000);
  expect(sent()).toEqual(['1', '0']);
});
