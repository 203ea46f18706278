// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { effectScope } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MemberRecord } from '@common/records';
import { useOperateAuthModule, useToolsModule } from '@classroom/store';

const toast = { error: vi.fn(), info: vi.fn() };
vi.mock('@foundation/ui', () => ({ toast }));
const sendCloseToolMessage = vi.fn();
vi.mock('../../tool-window/tool-closing', () => ({
  useToolClose: () => ({ checkToolAuth: async () => 'token', sendCloseToolMessage }),
}));
vi.mock('../use-podium-button', () => ({ usePodiumButton: () => vi.fn() }));

const send = vi.fn(async (_message: { data: { action: string } }) => true);
const ToolService = {
  updateToolState: vi.fn(async () => ({})),
  getResponderResult: vi.fn(async () => ({ lesson_user_id: 's1', username: 'Li' })),
  clickToResponse: vi.fn(async () => ({ is_success: 0 })),
};
const sentCustomMsg = vi.fn();
const services = {
  courseManage: { sendLessonParamsByIm: send },
  quorvoMsg: { sentCustomMsg },
  ToolService,
  user: { getUserInfo: () => ({ user_id: 'me' }) },
};
vi.mock('../../page', () => ({ useClassroom: () => ({ services }) }));
const { useStudentResponder, useTeacherResponder } = await import('./use-responder');

let scope = effectScope();
beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  setActivePinia(createPinia());
  scope = effectScope();
  for (const user_id of ['s1', 's2']) {
    useOperateAuthModule().addNewUser({ user_id, role: 1, is_assistant: 0, is_online: 1 } as MemberRecord);
  }
  useToolsModule().initResponder({ restart: true });
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});
const actions = () => send.mock.calls.map(([{ data }]) => data.action);

test('a race ends when all have answered; its result is asked for until it comes', async () => {
  const teacher = scope.run(useTeacherResponder)!;
  await teacher.startResponder();
  ToolService.getResponderResult.mockRejectedValueOnce({});
  useToolsModule().commit('updateResponder', { responsedCount: 2 });
  await vi.advanceTimersByTimeAsync(100);
  expect(teacher.step.value).toBe('running');
  await vi.advanceTimersByTimeAsync(3000);
  expect([teacher.step.value, teacher.responder.value.resultUserName]).toEqual(['end', 'Li']);
  expect(actions()).toEqual(['start', 'end']);
});

test('the window stays open as long as nobody has heard of its end', async () => {
  const teacher = scope.run(useTeacherResponder)!;
  send.mockResolvedValueOnce(false);
  await teacher.close();
  expect([useToolsModule().responder.isOpen, toast.error.mock.calls.length]).toEqual([true, 1]);
  await teacher.close();
  expect([useToolsModule().responder.isOpen, sendCloseToolMessage.mock.calls.length]).toEqual([false, 1]);
});

test('students have seven seconds after the countdown, and one answer', async () => {
  const student = scope.run(useStudentResponder)!;
  useToolsModule().commit('updateResponder', { isStart: true });
  await vi.advanceTimersByTimeAsync(2800);
  await student.responderByStudent();
  expect([student.step.value, student.readyCount.value]).toEqual(['ready', 1]);
  await vi.advanceTimersByTimeAsync(400);
  await student.responderByStudent();
  await student.responderByStudent();
  expect(student.step.value).toBe('wait');
  expect(sentCustomMsg).toHaveBeenCalledOnce();
});

test('who has missed the end of a race has the whole time of the next one', async () => {
  const student = scope.run(useStudentResponder)!;
  const teacher = scope.run(useTeacherResponder)!;
  const start = () => {
    useToolsModule().initResponder({ restart: true });
    useToolsModule().commit('updateResponder', { isStart: true, leftTime: 8 });
  };
  start();
  await vi.advanceTimersByTimeAsync(2000);
  await student.responderByStudent();
  expect(student.step.value).toBe('wait');
  start();
  await vi.advanceTimersByTimeAsync(2000);
  expect([student.step.value, Math.round(teacher.seconds.value)]).toEqual(['running', 4]);
});
