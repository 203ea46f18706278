// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SETTLED_MS } from '../constants/times';
import { useMulTeachersModule } from '../store';
import { openLive, OWN_ID, teacher } from '../testing/open-live';
import { useRoomEntry } from './use-room-entry';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('whom the server has forgotten during a break enters once more, unless he has left', async () => {
  const enterRoom = vi.fn(async () => useMulTeachersModule().setOnlineUsers([teacher(OWN_ID)]));
  const stage = { refresh: async () => {}, comeBack: async () => {} };
  const { av, enter, services } = openLive({ services: { room: { enterRoom }, stage } });
  const { leave } = enter(useRoomEntry);
  const happens = async (event: 'enterRoomSuccess' | 'onConnectionRecovery') => {
    av.emit(event as 'onConnectionRecovery');
    await vi.advanceTimersByTimeAsync(0);
    return enterRoom.mock.calls.length;
  };
  expect([await happens('enterRoomSuccess'), await happens('onConnectionRecovery')]).toEqual([1, 1]);
  useMulTeachersModule().setOnlineUsers([]);
  expect(await happens('onConnectionRecovery')).toBe(2);

  // The server notices the break when it is over.
  useMulTeachersModule().$patch({ isReadyOnlineList: true, onlineUsers: [] });
  await vi.advanceTimersByTimeAsync(2 * SETTLED_MS);
  expect(enterRoom).toHaveBeenCalledTimes(3);

  useMulTeachersModule().setOnlineUsers([]);
  Object.assign(services.run, { isOut: true });
  expect([await happens('onConnectionRecovery'), await happens('enterRoomSuccess')]).toEqual([3, 3]);
  leave();
});
