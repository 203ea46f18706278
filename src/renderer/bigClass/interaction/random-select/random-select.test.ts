import { createPinia, setActivePinia } from 'pinia';
import { effectScope, nextTick } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MemberRecord } from '@common/records';
import { useOperateAuthModule, useRootStore, useToolsModule } from '@classroom/store';

const toast = { error: vi.fn(), info: vi.fn() };
vi.mock('@foundation/ui', () => ({ toast }));
vi.mock('../../tool-window/tool-closing', () => ({
  useToolClose: () => ({ checkToolAuth: async () => 'token' }),
}));
vi.mock('../use-podium-button', () => ({ usePodiumButton: () => vi.fn() }));

const send = vi.fn(async (_message: object) => true);
const startRandomSelect = vi.fn(async (..._values: unknown[]) => ({ result: { userId: 's2' } }));
const services = {
  courseManage: { sendLessonParamsByIm: send },
  quorvoMsg: { sentCustomMsg: vi.fn() },
  ToolService: { startRandomSelect },
  user: { isStaff: () => true },
};
vi.mock('../../page', () => ({ useClassroom: () => ({ services }) }));
const { useRandomSelect } = await import('./use-random-select');

let scope = effectScope();
beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  setActivePinia(createPinia());
  scope = effectScope();
  for (const user_id of ['s1', 's2']) {
    const record = { user_id, user_name: user_id, role: 1, is_assistant: 0, is_online: 1 };
    useOperateAuthModule().addNewUser(record as MemberRecord);
  }
  useToolsModule().commit('setRandomSelectAttr', { key: 'id', value: 'k3' });
  useRootStore().commit('setLessonState', 1);
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});

test('the strip spins once the class knows the pick, and can be started again', async () => {
  const draw = scope.run(useRandomSelect)!;
  send.mockResolvedValueOnce(false);
  await draw.start();
  expect([draw.select.value.isStart, draw.isSending.value]).toEqual([false, false]);

  await draw.start();
  await nextTick();
  const userList = ['s1', 's2'].map((userId) => ({ userId, userName: userId }));
  expect(startRandomSelect).toHaveBeenLastCalledWith(userList, 'k3');
  expect(send.mock.lastCall![0]).toMatchObject({ data: { userList, result: { userId: 's2' } } });
  expect([draw.select.value.isStart, draw.isResting.value]).toEqual([true, false]);
  await vi.advanceTimersByTimeAsync(3400);
  expect([draw.select.value.isStart, draw.isResting.value]).toEqual([false, true]);
  expect(draw.pick.value?.user_id).toBe('s2');
});

test('who comes into a finished draw sees its pick at once', () => {
  useToolsModule().startRandomSelect({
    result: { userId: 's1' },
    userList: [{ userId: 'gone' }, { userId: 's1' }],
  });
  const draw = scope.run(useRandomSelect)!;
  expect([draw.isResting.value, draw.candidates.value.length]).toEqual([true, 2]);
});
