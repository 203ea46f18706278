// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  usePersonalInfoModule,
  useRootStore,
  useScreenShareModule,
  useStatusBarModule,
  useUsersModule,
} from '@classroom/store';
import { bigClassKpiReport } from '@foundation/reports';
import { toast, type Toast } from '@foundation/ui';
import { NetworkQuality } from '@platform/av-engine/constants';
import { openClass, OWN_ID } from '../../testing/open-class';
import { isLessonTested, rememberTested } from './tested-lessons';
import { useBeauty } from './use-beauty';
import { useDeviceTestOpening } from './use-device-test-opening';
import { useNoiseSettings } from './use-noise-settings';
import { gradeOf, useNetworkQuality } from './use-network-quality';
import { usePerformanceWarnings } from './use-performance-warnings';

// Vitest lifts this call above the imports, so the composables under test receive the mocked
// report function too.
vi.mock('@foundation/reports', () => ({ bigClassKpiReport: vi.fn() }));

const STATUS_BAR = 7;
/**
 * Called anew for each room, so call counts start at zero in every test. The level of 60 is what
 * the microphone test below starts from.
 */
const createEngine = () => ({
  rtcCloud: { setCurrentMicDeviceVolume: vi.fn(), muteLocalAudio: vi.fn() },
  sound: { getAECConfig: () => ({ enable: 1, level: 60 }), setAECConfig: vi.fn() },
  stopLocalAudio: vi.fn(),
  muteLocalAudio: vi.fn(),
  setBeautyStyle: vi.fn(),
});
const openRoom = (quorvoTrtc = createEngine()) =>
  openClass({
    lessonState: 1,
    services: {
      quorvoTrtc,
      lesson: { getLessonData: () => ({ lessonId: '1001' }) },
      user: { getBadSituationStandard: async () => ({ packetLossLimit: '30' }) },
      courseManage: { canUseShareRecord: () => false },
    },
    shell: { settings: { currentWindowIds: { bigClassScreenShareStatusBar: STATUS_BAR } } },
  });

let room: ReturnType<typeof openRoom>;
/**
 * Does nothing until a test has entered a view, so that the clean-up can call it in any case.
 */
let leave = () => {};

function enter<Result extends object>(compose: () => Result | void) {
  const view = room.enter(compose);
  leave = () => {
    // Reset before leaving, so a test that leaves by itself isn't left a second time by the
    // clean-up.
    leave = () => {};
    view.leave();
  };
  return view as Result;
}

beforeEach(() => {
  // Fake timers come first, so that timers started by the room or a composable obey the test's
  // clock.
  vi.useFakeTimers();
  vi.mocked(bigClassKpiReport).mockClear();
  vi.spyOn(toast, 'warning');
  vi.spyOn(toast, 'error');
  localStorage.clear();
  room = openRoom();
});
afterEach(() => {
  leave();
  toast.closeAll();
  // Leftover timers must run while they are still fake; after the switch to real ones they could
  // no longer be flushed from here.
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a lesson counts as tested once; of 30 the five oldest are forgotten', () => {
  // Unreadable storage must count as an empty list, or the first `rememberTested` would throw.
  localStorage.setItem('deviceTest', '{broken');
  for (let lesson = 1; lesson <= 29; lesson++) rememberTested(String(lesson));
  rememberTested('29');
  expect(JSON.parse(localStorage.deviceTest)).toHaveLength(29);
  // Repeating lesson 29 added nothing. The 30th entry makes the list drop lessons 1 to 5, which
  // leaves 25: 5 is forgotten and 6 is still known.
  rememberTested('30');
  expect(JSON.parse(localStorage.deviceTest)).toHaveLength(25);
  expect([isLessonTested('5'), isLessonTested('6'), isLessonTested('30')]).toEqual([false, true, true]);
});

// The room's lesson is 1001, so `tested: '9'` means another lesson and '1001' this one. Rows
// without `opensLater` end after the first check; the others go on to close the guidance.
test.each([
  { who: 'a newcomer', isGuided: false, tested: '', state: 0 as const, opens: false, opensLater: true },
  { who: 'somebody in a new lesson', isGuided: true, tested: '9', state: 0 as const, opens: true },
  { who: 'somebody who comes back', isGuided: true, tested: '1001', state: 1 as const, opens: false },
  { who: 'a late visitor', isGuided: true, tested: '', state: 2 as const, opens: false, opensLater: false },
])('the test opens by itself for $who: $opens', async ({ isGuided, tested, state, opens, opensLater }) => {
  const root = useRootStore();
  root.commit('setLessonState', state);
  if (isGuided) localStorage.setItem('teacher_guidance', '1');
  if (tested) rememberTested(tested);
  enter(useDeviceTestOpening);
  expect(root.isShowDeviceTest).toBe(opens);
  if (opensLater === undefined) return;
  usePersonalInfoModule().commit('closeGuidance');
  // Advancing by 0 ms moves no clock but lets pending promises and watchers run before the check.
  await vi.advanceTimersByTimeAsync(0);
  expect(root.isShowDeviceTest).toBe(opensLater);
});

test.each([
  { who: 'muted on the podium', on_platform: 1, isMuted: 1, isChanged: false, isStopped: false },
  { who: 'on the podium', on_platform: 1, isMuted: 0, isChanged: true, isStopped: false },
  { who: 'off the podium', on_platform: 0, isMuted: 0, isChanged: true, isStopped: true },
])('after the microphone test, $who', ({ on_platform, isMuted, isChanged, isStopped }) => {
  const record = { user_id: OWN_ID, on_platform, is_forbid_microphone: isMuted };
  useUsersModule().commit('initUsers', { [OWN_ID]: record } as never);
  const { strength } = enter(useNoiseSettings);
  // While the test view is open, the microphone is silent for those off the podium or muted: the
  // three rows expect true, false and true.
  expect(room.services.quorvoTrtc.rtcCloud.muteLocalAudio).toHaveBeenLastCalledWith(
    !on_platform || Boolean(isMuted),
  );
  if (isChanged) strength.value = 0;
  leave();
  // The whole call list is compared, so an untouched strength must write nothing. Strength 0 turns
  // the level from 60 to 30, is written once, and leaves `enable` at 1.
  expect(room.services.quorvoTrtc.sound.setAECConfig.mock.calls).toEqual(
    isChanged ? [[{ enable: 1, level: 30 }]] : [],
  );
  expect(room.services.quorvoTrtc.stopLocalAudio).toHaveBeenCalledTimes(isStopped ? 1 : 0);
  expect(room.services.quorvoTrtc.muteLocalAudio).toHaveBeenLastCalledWith(Boolean(isMuted));
});

test('beauty follows every change; cancelling brings back what was saved', () => {
  localStorage.setItem(
    'beautySetting',
    JSON.stringify({ openBeauty: false, beautyStyle: 'TRTCBeautyStyleSmooth', beauty: 3, white: 4 }),
  );
  const { setting, refine, cancel } = enter(useBeauty);
  setting.beauty = 9;
  refine();
  expect(room.services.quorvoTrtc.setBeautyStyle).toHaveBeenLastCalledWith('TRTCBeautyStyleSmooth', 9, 4);
  cancel();
  // The saved setting has beauty switched off, so cancelling sends the neutral style with 0 and 0,
  // not the stored 3 and 4. The stored figures themselves stay as they were.
  expect(room.services.quorvoTrtc.setBeautyStyle).toHaveBeenLastCalledWith('TRTCBeautyStyleNature', 0, 0);
  expect(JSON.parse(localStorage.beautySetting)).toMatchObject({ openBeauty: false, beauty: 3 });
});

// The rows sit on both sides of each limit: 100 ms with 10 percent is still good, 300 ms with 20
// percent still fine. One bad figure is enough for a lower grade, and being offline outweighs
// perfect figures.
test.each([
  [true, 100, 10, 'good'],
  [true, 101, 0, 'fine'],
  [true, 300, 20, 'fine'],
  [true, 301, 0, 'poor'],
  [true, 0, 21, 'poor'],
  [false, 0, 0, 'offline'],
] as const)('online %s, %i ms, %i percent lost: %s', (isOnline, latency, loss, grade) => {
  expect(gradeOf(isOnline, latency, loss)).toBe(grade);
});

/**
 * Sends the same engine statistics `times` times in a row; the warnings tested below depend on how
 * many reports agree.
 */
const report = (loss: number, systemCpu = 10, times = 1) => {
  for (let one = 0; one < times; one++) {
    room.services.quorvoTrtc.emit('onStatistics', { rtt: 20, upLoss: loss, downLoss: 0, systemCpu });
  }
};
/**
 * Reads the toasts from what the two spies returned, so it needs the spies set before each test.
 * Warnings come before errors, whatever their order in time.
 */
const toasts = () =>
  [vi.mocked(toast.warning), vi.mocked(toast.error)]
    .flatMap(({ mock }) => mock.results.map(({ value }) => value as Toast))
    .filter(({ visible }) => visible)
    .map(({ message }) => message);

test('a poor connection is told after six seconds, and again after a minute', async () => {
  enter(useNetworkQuality);
  const heard = [];
  // The reports fall at 0, 6000, 6001, 65,001, 66,001 and 72,002 ms. Exactly six seconds are not
  // enough, 6001 ms are. A full minute after that first toast there is still silence, and the next
  // one comes once another six seconds have passed.
  for (const wait of [0, 6000, 1, 59_000, 1000, 6001]) {
    await vi.advanceTimersByTimeAsync(wait);
    // Closing what is visible before each report makes the count below show only what that report
    // has caused.
    toast.closeAll();
    report(50);
    heard.push(toasts().length);
  }
  expect(heard).toEqual([0, 0, 1, 0, 0, 1]);
});

test('a room whose pictures or messages are out of reach shows as offline, however good the last figures were', () => {
  const { grade } = enter(useNetworkQuality);
  report(0);
  // No new statistics arrive in between, so the return to good proves that the last figures are
  // kept while the room is offline.
  const grades = [NetworkQuality.Excellent, NetworkQuality.Down, NetworkQuality.Excellent].map((quality) => {
    room.services.quorvoTrtc.emit('onNetworkQuality', { localQuality: { quality }, remoteQuality: [] });
    return grade.value;
  });
  expect(grades).toEqual(['good', 'offline', 'good']);
  for (const isConnected of [false, true]) {
    useStatusBarModule().commit('setHasMessages', isConnected);
    expect(grade.value).toBe(isConnected ? 'good' : 'offline');
  }
});

test('who shares his screen sees in the status bar that he is offline', async () => {
  const share = useScreenShareModule();
  share.commit('setScreenSharingType', 'single');
  share.commit('updateCurrentSharingUserId', OWN_ID);
  share.commit('updateCurrentIsSharing', true);
  enter(useNetworkQuality);
  report(5);
  useStatusBarModule().commit('setHasMessages', false);
  // Lets the watchers run between the two changes. Without the pause they would see only the final
  // value, and the message with 100 would be missing.
  await vi.advanceTimersByTimeAsync(0);
  useStatusBarModule().commit('setHasMessages', true);
  await vi.advanceTimersByTimeAsync(0);
  const told = room.shell.sent.filter(({ to }) => to === STATUS_BAR);
  // Being offline is told as a loss of 100 percent; afterwards the last measured 5 is sent again.
  expect(told.map(({ values }) => (values[0] as { loss: number }).loss)).toEqual([5, 100, 5]);
});

test('a warning stays as long as its reason, takes the words of the latest one and can be silenced', async () => {
  enter(usePerformanceWarnings);
  // The loss limit of 30 comes from an asynchronous call, which has to be answered before the
  // first report.
  await vi.advanceTimersByTimeAsync(0);
  // Four reports at the limit stay silent and the fifth raises the warning, so a loss of exactly
  // 30 counts as poor.
  report(30, 10, 4);
  expect(toasts()).toEqual([]);
  report(30);
  expect(toasts()).toEqual([expect.stringContaining('网络不稳定')]);
  // Five reports with good loss but full CPU change the words, and there is still one toast. Five
  // good reports then close it.
  report(0, 100, 5);
  expect(toasts()).toEqual([expect.stringContaining('CPU')]);
  report(0, 10, 5);
  expect(toasts()).toEqual([]);

  report(90, 10, 5);
  // Presses the button of the latest warning. The view is left and entered again to show that the
  // silence outlasts it.
  vi.mocked(toast.warning).mock.results.at(-1)!.value.choose();
  leave();
  enter(usePerformanceWarnings);
  // Cleared so that only calls made after silencing count. Even a new reason, CPU at 100, may then
  // bring neither a toast nor a report.
  vi.mocked(bigClassKpiReport).mockClear();
  report(90, 100, 5);
  expect([toasts(), vi.mocked(bigClassKpiReport).mock.calls]).toEqual([[], []]);
});
