// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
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
