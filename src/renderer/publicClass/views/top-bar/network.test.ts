// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EngineStatistics } from '@platform/av-engine';
import { VideoStreamType } from '@platform/av-engine/constants';
import { usePublicClassStore, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { uploadSpeed, useNetwork } from './use-network';
import { useProcessorLoad } from './use-processor-load';
import { useWeakNetwork } from './use-weak-network';

/**
 * Shared by the tests, hence cleared before each one; it reports success, so a switch counts as
 * done.
 */
const change = vi.fn(async () => true);
let effects: { isUsed: boolean };
let live: ReturnType<typeof openLive>;
let leave = () => {};

/**
 * Keeps the way out of the view, so that a test needn't leave by itself even when an expectation
 * fails.
 */
function enter<Result>(use: () => Result): Result {
  const view = live.enter(use);
  leave = view.leave;
  return view;
}

beforeEach(() => {
  vi.useFakeTimers();
  change.mockClear();
  // The same object goes into the live below, so a test can still change the flag before it enters
  // the view.
  effects = { isUsed: true };
  live = openLive({ services: { definition: { change }, effects } });
});
afterEach(() => {
  // The view is left while the clock is still faked. Emptying the page afterwards keeps one test's
  // questions out of the next one's count.
  leave();
  vi.useRealTimers();
  document.body.innerHTML = '';
});

/**
 * Sends one event for each quality, in order.
 */
const measure = (...qualities: number[]) => qualities.forEach((one) => live.av.emit('onNetworkQuality', one));

// The first two rows differ in a single measurement: they average 3.6 and 3.5, and only the first
// leads to a switch. The last two are poor at the start or throughout, but one isn't live and the
// other is at level 0 already.
test.each([
  [[4, 4, 4, 4, 4, 4, 3, 3, 3, 3], true, 2, 1],
  [[4, 4, 4, 4, 4, 3, 3, 3, 3, 3], true, 2, 0],
  [[6, 6, 5, 1, 1, 1, 1, 1, 1, 1], false, 2, 0],
  [[6, 6, 6, 6, 6, 6, 6, 6, 6, 6], true, 0, 0],
])('qualities %j, live %s, level %i: %i switches', async (qualities, isLive, level, switches) => {
  usePublicClassStore().lessonState = Number(isLive);
  useStatusBarModule().rateModel = level;
  enter(useWeakNetwork);
  measure(...qualities);
  await vi.advanceTimersByTimeAsync(0);
  // The same ten come a second time, and the first row still expects one switch, not two.
  measure(...qualities);
  expect(change).toHaveBeenCalledTimes(switches);
});

test('a network that is down is told to whoever wants to start or link, until it is back', () => {
  const { grade } = enter(useNetwork);
  // Name and flag are read after each measurement, so the last step shows that the flag is taken
  // back.
  const seen = [1, 6, 2].map((quality) => {
    measure(quality);
    return [grade.value.name, useStatusBarModule().isUnusualNetwork];
  });
  expect(seen).toEqual([
    ['l_fast', false],
    ['l_notReach', true],
    ['l_good', false],
  ]);
});

test.each([
  ['when it is back', 'onConnectionRecovery'],
  ['when another computer has taken the live over', 'on-exit-room'],
] as const)('a lost connection is asked about after 10 seconds, and no more %s', async (_when, end) => {
  const { hasLeft } = enter(useNetwork);
  const questions = () => document.querySelectorAll('.live-network').length;
  live.av.emit('onConnectionLost');
  // One second short of the limit: the connection counts as lost, but nobody is asked yet.
  await vi.advanceTimersByTimeAsync(9000);
  expect([useStatusBarModule().online, questions()]).toEqual([false, 0]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(questions()).toBe(1);
  // The two events carry different values, which the cast passes over.
  live.av.emit(end, 0 as never);
  await vi.advanceTimersByTimeAsync(1000);
  // Both ends close the question and count as online again; only leaving the room marks the live
  // as left.
  expect([useStatusBarModule().online, questions(), hasLeft.value]).toEqual([
    true,
    0,
    end === 'on-exit-room',
  ]);
});

// Five high readings aren't enough and the sixth asks; eight still ask once. In the fourth row the
// high ones stop after three, and in the last the effects aren't in use.
test.each([
  [[91, 92, 93, 94, 95], true, 0],
  [[91, 92, 93, 94, 95, 96], true, 1],
  [[100, 100, 100, 100, 100, 100, 100, 100], true, 1],
  [[10, 100, 100, 100, 50, 50], true, 0],
  [[91, 92, 93, 94, 95, 96], false, 0],
])('processor at %j per cent, effects in use %s: %i questions', async (loads, isUsed, questions) => {
  effects.isUsed = isUsed;
  useStatusBarModule().defaultDeviceTestEnd = true;
  enter(useProcessorLoad);
  for (const systemCpu of loads) live.av.emit('onStatistics', { systemCpu } as EngineStatistics);
  await vi.advanceTimersByTimeAsync(0);
  // Splitting at a piece of the question's text gives one part more than there are questions.
  expect(document.body.textContent.split('占比过高，').length - 1).toBe(questions);
});

// 2400 and 1001 make 3401, and an eighth of that is 425. With the small picture's 400 it would be
// 475.
test('the small picture beside the camera doesn’t count as upload', () => {
  const { TRTCVideoStreamTypeBig, TRTCVideoStreamTypeSmall, TRTCVideoStreamTypeSub } = VideoStreamType;
  const localStatisticsArray = [
    { streamType: TRTCVideoStreamTypeBig, videoBitrate: 2400 },
    { streamType: TRTCVideoStreamTypeSub, videoBitrate: 1001 },
    { streamType: TRTCVideoStreamTypeSmall, videoBitrate: 400 },
  ];
  expect(uploadSpeed({ localStatisticsArray })).toBe(425);
});
