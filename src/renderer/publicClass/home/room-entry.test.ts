// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../bridge';
import { useMulTeachersModule } from '../store';
import { useRoomEntry } from './use-room-entry';

beforeEach(() => {
  vi.useFakeTimers();
  setPageStage({}, { settings: { real_user_id: 'me' } });
  setActivePinia(createPinia());
});
afterEach(() => void vi.useRealTimers());

test('whom the server has forgotten during a break enters once more, unless he has left', async () => {
  const run = { hasLeft: false };
  const enterRoom = vi.fn(async () => useMulTeachersModule().setOnlineUsers([{ user_id: 'me' }]));
  const quorvoTrtc = new TinyEventEmitter<{ enterRoomSuccess: [number]; onConnectionRecovery: [] }>();
  const services = {
    quorvoTrtc,
    quorvoTim: new TinyEventEmitter(),
    room: { enterRoom },
    stage: { refresh: async () => {}, comeBack: async () => {} },
    run,
  };
  const { leave } = enterView(useRoomEntry, createPage({ ipc: publicClassIpc, services }));
  const happens = async (event: 'enterRoomSuccess' | 'onConnectionRecovery') => {
    quorvoTrtc.emit(event as 'onConnectionRecovery');
    await vi.advanceTimersByTimeAsync(0);
    return enterRoom.mock.calls.length;
  };
  expect([await happens('enterRoomSuccess'), await happens('onConnectionRecovery')]).toEqual([1, 1]);
  useMulTeachersModule().setOnlineUsers([]);
  expect(await happens('onConnectionRecovery')).toBe(2);
  useMulTeachersModule().setOnlineUsers([]);
  run.hasLeft = true;
  expect([await happens('onConnectionRecovery'), await happens('enterRoomSuccess')]).toEqual([2, 2]);
  leave();
});
