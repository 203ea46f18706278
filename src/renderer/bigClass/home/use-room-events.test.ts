// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useRootStore } from '@classroom/store';
import type { RoleCode } from '@common/records';
import { PODIUM_PLACES, type LessonState } from '@foundation/constants';
import { toast } from '@foundation/ui/toast/toast';
import { openClass } from '../testing/open-class';
import { useRoomEvents } from './use-room-events';

/**
 * What happened, in order; the fakes below and the toast spy all write here, so one comparison
 * checks both the steps and their sequence.
 */
let steps: string[];
let leave = () => {};

function enterClass(role: RoleCode, lessonState: LessonState) {
  const getOperateAuthUserList = vi.fn(async () => true);
  const { services, shell, enter } = openClass({
    role,
    lessonState,
    services: {
      courseManage: {
        // More than 1800 seconds to the start gives state 0, anything less gives 3; the 86,400 of
        // the table therefore ends in 0.
        updateBeforeClassLessonState: (seconds: number) =>
          useRootStore().commit('setLessonState', seconds > 1800 ? 0 : 3),
        closeBigClass: async () => void steps.push('leave'),
        keepPlatformNumber: (code: 0 | 1) => useRootStore().commit('setPlatformNum', PODIUM_PLACES[code]),
      },
      user: { getOperateAuthUserList },
    },
  });
  services.courseManage.on('schedule-changed', () => steps.push('clock'));
  ({ leave } = enter(useRoomEvents));
  return { quorvoTim: services.quorvoTim, shell, root: useRootStore(), getOperateAuthUserList };
}

// The fake clock must run before a class is entered, because edits are applied by a timer of 3000
// ms.
beforeEach(() => {
  vi.useFakeTimers();
  steps = [];
  vi.spyOn(toast, 'warning').mockImplementation(() => steps.push('warning') as never);
});
afterEach(() => {
  // Leaving clears the timers of the class, which belong to the fake clock, so it comes before the
  // real one returns.
  leave();
  vi.useRealTimers();
});

// In the first two rows the planned end is set from 86,400 and 90,000, which leaves a length of
// 3600. In states 1 and 2 the edit touches neither state nor end, so both keep their values. A
// student before class is sent out instead of getting the new schedule, hence 'leave' in place of
// 'clock'.
test.each<[string, RoleCode, LessonState, number, object]>([
  ['tomorrow', 0, 3, 86_400, { lessonState: 0, endTime: 3600, steps: ['warning', 'clock'] }],
  ['tomorrow, for a student', 1, 3, 86_400, { lessonState: 0, endTime: 3600, steps: ['warning', 'leave'] }],
  ['while it runs', 0, 1, 86_400, { lessonState: 1, endTime: 0, steps: ['warning', 'clock'] }],
  ['after its end', 0, 2, 86_400, { lessonState: 2, endTime: 0, steps: ['warning', 'clock'] }],
])('an administrator moves the start: %s', async (_when, role, state, beforeTime, outcome) => {
  const { quorvoTim, root } = enterClass(role, state);
  const edit = { isUpdateStartTime: 1, beforeTime, endTime: beforeTime + 3600 };
  quorvoTim.emit('admin-edit-lesson-info', edit);
  await vi.advanceTimersByTimeAsync(3000);
  expect({ lessonState: root.lessonState, endTime: root.getEndTime, steps }).toEqual(outcome);
});

// Code 0 is looked up in PODIUM_PLACES and gives one place. Without `isUpdateStartTime` no
// 'schedule-changed' may be emitted, since that would disturb a countdown that is still right.
test('an administrator takes places on the podium away: the new list is asked for, and the clock goes on', async () => {
  const { quorvoTim, root, getOperateAuthUserList } = enterClass(1, 3);
  quorvoTim.emit('admin-edit-lesson-info', { isUpdatePlatformUser: 1, currentPlatformUser: 0 });
  await vi.advanceTimersByTimeAsync(3000);
  expect(root.platformNum).toBe(1);
  expect(getOperateAuthUserList).toHaveBeenCalledExactlyOnceWith(true);
  expect(steps).not.toContain('clock');
});

// Only the window is closed, through ipc. A 'leave' in the steps would mean that
// `courseManage.closeBigClass` had run as well.
test('who enters at another client leaves the class running for that one', () => {
  const { quorvoTim, shell } = enterClass(0, 1);
  quorvoTim.emit('kicked-out');
  expect(steps).toEqual([]);
  expect(shell.sent.at(-1)).toMatchObject({
    channel: 'close',
    values: [{ name: 'bigClass', type: 'close' }],
  });
});
