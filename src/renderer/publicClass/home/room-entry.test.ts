// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SETTLED_MS } from '../constants/times';
import { useMulTeachersModule, useRoomModule, useStatusBarModule } from '../store';
import { openLive, OWN_ID, teacher } from '../testing/open-live';
import { useRoomEntry } from './use-room-entry';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('whom the server has forgotten during a break enters once more, unless he has left', async () => {
  // Plays the server: whoever enters is listed again, which is what `findBack` looks for.
  const enterRoom = vi.fn(async () => useMulTeachersModule().setOnlineUsers([teacher(OWN_ID)]));
  const stage = { refresh: async () => {}, comeBack: async () => {} };
  const { av, enter, services } = openLive({ services: { room: { enterRoom }, stage } });
  const { leave } = enter(useRoomEntry);
  // Emits, lets the pending promises run without moving the clock, and gives the number of entries
  // so far.
  const happens = async (event: 'enterRoomSuccess' | 'onConnectionRecovery') => {
    av.emit(event as 'onConnectionRecovery');
    await vi.advanceTimersByTimeAsync(0);
    return enterRoom.mock.calls.length;
  };
  // Entering counts 1. The recovery finds the teacher still listed and adds none.
  expect([await happens('enterRoomSuccess'), await happens('onConnectionRecovery')]).toEqual([1, 1]);
  useMulTeachersModule().setOnlineUsers([]);
  expect(await happens('onConnectionRecovery')).toBe(2);

  // The server notices the break when it is over.
  useMulTeachersModule().$patch({ isReadyOnlineList: true, onlineUsers: [] });
  // The watcher waits `SETTLED_MS` before it acts, so twice that time covers the wait and the
  // entry after it.
  await vi.advanceTimersByTimeAsync(2 * SETTLED_MS);
  expect(enterRoom).toHaveBeenCalledTimes(3);

  useMulTeachersModule().setOnlineUsers([]);
  // From here on neither way in may act: `findBack` and `announce` both stop at `isOut`, and the
  // count stays 3.
  Object.assign(services.run, { isOut: true });
  expect([await happens('onConnectionRecovery'), await happens('enterRoomSuccess')]).toEqual([3, 3]);
  leave();
});

test('whose sound and picture were thrown out may enter again, unless another computer has taken over', async () => {
  // The entry into sound and picture, not the one that lists the teacher at the server; only
  // `retry` calls it.
  const enterRoom = vi.fn();
  const { av, im, enter } = openLive({
    services: {
      findOtherClient: async () => undefined,
      enter: async () => {},
      room: { enterRoom: async () => {} },
      stage: { refresh: async () => {}, comeBack: async () => {} },
      quorvoTrtc: { enterRoom },
      roomOptions: {},
    },
  });
  const { leave, ...home } = enter(useRoomEntry);
  const isTold = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return home.isFailureShown.value;
  };
  await home.enter();
  // Starts the 5 seconds of patience; before they are over no failure is shown at all.
  useRoomModule().roomInfoReady = true;
  av.emit('enterRoomSuccess', 1);
  im.emit('txIm-enter-room');
  // Patience is over after 10 seconds, but sound and messages are both ready, so there is nothing
  // to tell.
  expect(await isTold(10_000)).toBe(false);
  av.emit('on-exit-room', 2);
  // A failure has to last 2 seconds, so 3 are enough to show it. The 0 proves that nobody enters
  // again by himself.
  expect([await isTold(3000), enterRoom.mock.calls.length]).toEqual([true, 0]);
  // Without a network there is nothing to press, and once it is back the services may be, too.
  useStatusBarModule().online = false;
  expect(await isTold(10_000)).toBe(false);
  useStatusBarModule().online = true;
  // The 2 seconds start anew when the network is back: after 1 nothing is shown, after 3 in all
  // the failure is.
  expect([await isTold(1000), await isTold(2000)]).toEqual([false, true]);
  void home.retry();
  av.emit('enterRoomSuccess', 1);
  // The messages were never lost, so `retry` enters only sound and picture again, once.
  expect([await isTold(3000), enterRoom.mock.calls.length]).toEqual([false, 1]);
  av.emit('on-exit-room', 2);
  // Another computer has taken over: the same loss as before stays unmentioned, as entering again
  // would throw that one out.
  useStatusBarModule().singleTick = true;
  expect(await isTold(3000)).toBe(false);
  leave();
});
