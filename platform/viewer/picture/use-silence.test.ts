/*
 * Checks when `useSilence` reports that nothing comes from the presenter, when it takes that back
 * and when it keeps quiet. `watchLive` runs it on a small live and hands out `line`, whose flags a
 * test flips on the way, while fake timers drive the look made each second. Each test has to call
 * `end`, or the looks would go on.
 */
import { effectScope, nextTick, shallowRef } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AvEngine } from '@platform/av-engine';
import type { LiveConnection } from '../live-connection';
import type { StageMember, ViewerState } from '../wire';
import { useSilence } from './use-silence';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const PRESENTER = { user_id: 'teacher', user_type: 0, role_type: 0, on_stage: 1, camera_on: 1, mic_on: 1 };
const BOARD = { user_id: 'board', user_type: 1, role_type: 1, on_stage: 1, camera_on: 1, mic_on: 0 };

/** A live whose presenter sends data until `isDead`. */
function watchLive(devices: Partial<StageMember> = {}, isConnected = true) {
  const stage = [{ ...PRESENTER, ...devices }, BOARD];
  const state = shallowRef({ on_air: true, stage } as unknown as ViewerState);
  // A count that starts at 0 and stays there makes a viewer who has never received anything.
  const line = { isDead: !isConnected, isOwnDead: false, packets: isConnected ? 10 : 0 };
  // A living line has 2 packets more at each query, a dead one the same number as before; just
  // growth counts as new data.
  const getReceivedPackets = async () => (line.isDead ? line.packets : (line.packets += 2));
  // With `isOwnDead` the promise stays pending, like a ping whose answer fails to come.
  const ask = () => new Promise<void>((resolve) => line.isOwnDead || resolve());
  const scope = effectScope();
  const live = { state, ask } as unknown as LiveConnection;
  const engine = { getReceivedPackets } as unknown as AvEngine;
  const silence = scope.run(() => useSilence(engine, live, () => true))!;
  return { state, line, silence, end: () => scope.stop() };
}

test('viewers learn within 4 s that the presenter’s line is interrupted, until data comes or she is away', async () => {
  const { state, line, silence, end } = watchLive();
  await vi.advanceTimersByTimeAsync(10_500);
  line.isDead = true;
  // Looks fall on whole seconds. The last data came at 10 s, the looks at 11 and 12 s count as
  // silent, and the third at 13 s brings the message.
  await vi.advanceTimersByTimeAsync(2400);
  expect(silence.value).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1600);
  expect(silence.value).toBe('teacherLost');

  line.isDead = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(silence.value).toBeUndefined();

  line.isDead = true;
  await vi.advanceTimersByTimeAsync(4000);
  expect(silence.value).toBe('teacherLost');
  // Off air there is no sender, so the watcher's cleanup clears the message without waiting for
  // another look.
  state.value = { ...state.value, on_air: false };
  await nextTick();
  expect(silence.value).toBeUndefined();
  end();
  expect(vi.getTimerCount()).toBe(0);
});

test('a viewer whose connection takes long blames nobody, and one without any reads that it is tried again', async () => {
  const { line, silence, end } = watchLive({}, false);
  // The look at 0 s counts already: after 8 s there have been nine, and the tenth at 9 s reaches
  // the longer limit for viewers without any data.
  await vi.advanceTimersByTimeAsync(8000);
  expect(silence.value).toBeUndefined();
  await vi.advanceTimersByTimeAsync(4000);
  expect(silence.value).toBe('noConnection');
  line.isDead = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(silence.value).toBeUndefined();
  end();
});

test('nobody blames the presenter for an own dead line, nor for a still board without sound', async () => {
  const ownDead = watchLive();
  // The first look has already found data. Two silent ones follow, and the third waits for its
  // ping without end, so no message is set.
  Object.assign(ownDead.line, { isDead: true, isOwnDead: true });
  // Without camera, sound or a shared screen the presenter is no sender, and no look is made at
  // all.
  const quiet = watchLive({ camera_on: 0, mic_on: 0 });
  quiet.line.isDead = true;
  for (const { silence, end } of [ownDead, quiet]) {
    await vi.advanceTimersByTimeAsync(15_000);
    expect(silence.value).toBeUndefined();
    end();
  }
});
