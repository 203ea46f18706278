// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import type { RoleCode } from '@common/records';
import type { LessonState } from '@foundation/constants';
import { createPage } from '@foundation/services';
import type { FakeShell } from '@foundation/testing/fake-shell';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useRoomEvents } from './use-room-events';

let steps: string[];
const getOperateAuthUserList = vi.fn(async () => true);
let leave = () => {};
let shell: FakeShell;

function enter(role: RoleCode, state: LessonState) {
  const root = useRootStore();
  root.commit('setLessonState', state);
  usePersonalInfoModule().initUserInfo({ user_id: 'me', user_name: 'Me', role });
  const courseManage = Object.assign(new TinyEventEmitter<Record<string, any[]>>(), {
    updateBeforeClassLessonState: (seconds: number) => root.commit('setLessonState', seconds > 1800 ? 0 : 3),
    closeBigClass: async () => void steps.push('leave'),
  });
  courseManage.on('schedule-changed', () => steps.push('clock'));
  const quorvoTim = new TinyEventEmitter<Record<string, any[]>>();
  const user = { isStudentRole: () => role === 1, getOperateAuthUserList };
  const services = { courseManage, quorvoTim, quorvoTrtc: new TinyEventEmitter(), user };
  ({ leave } = enterView(useRoomEvents, createPage({ ipc: bigClassIpc, services: services as never })));
  return { quorvoTim, root };
}

beforeEach(() => {
  vi.useFakeTimers();
  ({ shell } = setPageStage());
  setActivePinia(createPinia());
  steps = [];
  getOperateAuthUserList.mockClear();
  vi.spyOn(toast, 'warning').mockImplementation(() => steps.push('warning') as never);
});
afterEach(() => {
  leave();
  vi.useRealTimers();
});

test.each<[string, RoleCode, LessonState, number, object]>([
  ['tomorrow', 0, 3, 86_400, { lessonState: 0, endTime: 3600, steps: ['warning', 'clock'] }],
  ['tomorrow, for a student', 1, 3, 86_400, { lessonState: 0, endTime: 3600, steps: ['warning', 'leave'] }],
  ['while it runs', 0, 1, 86_400, { lessonState: 1, endTime: 0, steps: ['warning', 'clock'] }],
  ['after its end', 0, 2, 86_400, { lessonState: 2, endTime: 0, steps: ['warning', 'clock'] }],
])('an administrator moves the start: %s', async (_when, role, state, beforeTime, outcome) => {
  const { quorvoTim, root } = enter(role, state);
  const edit = { isUpdateStartTime: 1, beforeTime, endTime: beforeTime + 3600 };
  quorvoTim.emit('admin-edit-lesson-info', edit);
  await vi.advanceTimersByTimeAsync(3000);
  expect({ lessonState: root.lessonState, endTime: root.getEndTime, steps }).toEqual(outcome);
});

test('an administrator takes places on the podium away: the new list is asked for, and the clock goes on', async () => {
  const { quorvoTim, root } = enter(1, 3);
  quorvoTim.emit('admin-edit-lesson-info', { isUpdatePlatformUser: 1, currentPlatformUser: 0 });
  await vi.advanceTimersByTimeAsync(3000);
  expect(root.platformNum).toBe(1);
  expect(getOperateAuthUserList).toHaveBeenCalledExactlyOnceWith(true);
  expect(steps).not.toContain('clock');
});

test('who enters at another client leaves the class running for that one', () => {
  const { quorvoTim } = enter(0, 1);
  quorvoTim.emit('kicked-out');
  expect(steps).toEqual([]);
  expect(shell.sent.at(-1)).toMatchObject({
    channel: 'close',
    values: [{ name: 'bigClass', type: 'close' }],
  });
});
