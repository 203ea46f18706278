// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RoomInfo } from '../../records';
import { usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { useLiveState } from './use-live-state';

/**
 * Seconds, the unit of `zb_start_at` and `now_at` in the table below; the fake clock takes
 * milliseconds, hence the factor 1000 in `beforeEach`.
 */
const NOW_S = 1_800_000_000;
/**
 * Does nothing until `enter` puts the `leave` of the current view here, so `afterEach` can call it
 * in any case.
 */
let leave = () => {};

beforeEach(() => void vi.useFakeTimers({ now: NOW_S * 1000 }));
// The view is left while the fake timers are still installed, since its one-second interval was
// started on them.
afterEach(() => {
  leave();
  vi.useRealTimers();
});

/**
 * Without overrides the server's clock agrees with the local one and the live has not begun;
 * `info` is spread last, so a row can replace either.
 */
function enter(info: Partial<RoomInfo>) {
  const live = openLive({ room: { now_at: NOW_S, alive_state_num: 0, ...info } });
  useRoomModule().roomInfoReady = true;
  const view = live.enter(useLiveState);
  leave = view.leave;
  return view;
}

// In the first row 93,784 s are 86,400 + 7,384, so one day and 02:03:04 remain. In the last two
// rows the start equals the local time, and only the server's clock decides: 60 s behind leaves a
// minute to wait, 60 s ahead makes it late.
test.each<[string, Partial<RoomInfo>, string]>([
  ['a day ahead', { zb_start_at: NOW_S + 93_784 }, 'calm 距开播 1 天 02:03:04'],
  ['minutes ahead', { zb_start_at: NOW_S + 180 }, 'calm 距开播 00:03:00'],
  ['too late', { zb_start_at: NOW_S - 1 }, 'late 直播时间已到，请及时开播'],
  [
    'too late at a round table, seen by a guest',
    { zb_start_at: NOW_S - 1, is_round_table_on: 1, round_table_main_user_id: 'host', user_id: 'guest' },
    'calm 未在直播',
  ],
  ['begun before', { zb_start_at: NOW_S + 180, alive_state_num: 1 }, 'calm 未在直播'],
  ['given by somebody else', { push_state: 1, main_teacher: '王老师' }, 'live “王老师”正在直播'],
  ['of a server whose clock is behind', { now_at: NOW_S - 60, zb_start_at: NOW_S }, 'calm 距开播 00:01:00'],
  [
    'of one whose clock is ahead',
    { now_at: NOW_S + 60, zb_start_at: NOW_S },
    'late 直播时间已到，请及时开播',
  ],
])('a live %s', (_when, info, shown) => {
  const { state } = enter(info);
  expect(`${state.value.tone} ${state.value.text}`).toBe(shown);
});

test('the clock of a live runs on through a pause; viewers count as reached when the server says so', async () => {
  const { state } = enter({});
  const live = usePublicClassStore();
  live.lessonState = 1;
  await vi.advanceTimersByTimeAsync(2000);
  expect(state.value).toEqual({ tone: 'connecting', text: '正在接通观众… 00:00:02' });
  useRoomModule().isStreaming = true;
  live.lessonState = 0;
  // Lets the watcher see the pause. Set to 0 and back to 1 within one tick, `lessonState` would
  // look unchanged to it, and the clock would not be read anew.
  await vi.advanceTimersByTimeAsync(0);
  // 90,000 s after the first start, pause included, are 25 hours; the hours go on past 24 rather
  // than wrap.
  vi.setSystemTime((NOW_S + 90_000) * 1000);
  live.lessonState = 1;
  await vi.advanceTimersByTimeAsync(0);
  expect(state.value).toEqual({ tone: 'live', text: '直播中 25:00:00' });
  useStatusBarModule().isOutside = true;
  expect(state.value.tone).toBe('connecting');
});

test('the reminder stays away once it was put away', () => {
  const { state, closeReminder } = enter({ zb_start_at: NOW_S - 1 });
  closeReminder();
  expect(state.value.tone).toBe('calm');
});
