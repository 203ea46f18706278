// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import HandsList from './HandsList.vue';
import { useHandsList } from './use-hands-list';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a hand goes down five seconds after it went up, but not under the pointer', async () => {
  setPageStage();
  setActivePinia(createPinia());
  const quorvoMsg = new TinyEventEmitter();
  const page = createPage({ ipc: bigClassIpc, services: { quorvoMsg } } as never);
  const { hands, hold, release, leave } = enterView(useHandsList, page);
  const raise = async (userId: string) => {
    quorvoMsg.emit('getCustomMsg-5', { data: { userId, userName: userId } });
    await nextTick();
  };
  const ids = () => hands.value.map(({ userId }) => userId);

  await raise('s1');
  vi.advanceTimersByTime(3000);
  await raise('s1');
  await raise('s2');
  expect(ids()).toEqual(['s1', 's2']);
  vi.advanceTimersByTime(2400);
  expect(ids()).toEqual(['s2']);

  hold();
  vi.advanceTimersByTime(60_000);
  expect(ids()).toEqual(['s2']);
  release();
  vi.advanceTimersByTime(4800);
  expect(ids()).toEqual(['s2']);
  vi.advanceTimersByTime(400);
  expect(ids()).toEqual([]);
  leave();
});

test('a press invites nobody whom the list has only just moved under the pointer', async () => {
  setPageStage();
  const pinia = createPinia();
  setActivePinia(pinia);
  const quorvoMsg = new TinyEventEmitter();
  usePersonalInfoModule().initUserInfo({ user_id: 't', role: 0 });
  const error = vi.spyOn(toast, 'error');
  const page = createPage({ ipc: bigClassIpc, services: { quorvoMsg } } as never);
  const list = mount(HandsList, { global: { plugins: [pinia, page] } });
  const raise = async (userId: string) => {
    quorvoMsg.emit('getCustomMsg-5', { data: { userId, userName: userId } });
    await nextTick();
  };
  // They have left, which is told to whoever invites them.
  const press = async () => {
    await list.get('li:last-child button').trigger('click', { detail: 1 });
    return error.mock.calls.length;
  };
  await raise('s1');
  await raise('s2');
  vi.advanceTimersByTime(1000);
  await list.get('section').trigger('mouseenter');
  expect(await press()).toBe(0);
  vi.advanceTimersByTime(500);
  expect(await press()).toBe(1);
  await raise('s3');
  expect(await press()).toBe(1);
  list.unmount();
});
