// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import type { AvEngine } from '@platform/av-engine';
import {
  AppScene,
  AudioQuality,
  LeaveReason,
  RoleType,
  VideoStreamType,
} from '@platform/av-engine/constants';
import type { RoomOptions } from '../room-options';
import { countReport } from './speaking-indicators';
import { TrtcService } from './trtc-service';

// Vitest hoists this call above the imports, so the service loads with these stubs. The factory
// replaces the whole module: an export that the service uses must be listed here.
vi.mock('@foundation/reports', () => ({
  bigClassKpiReport: vi.fn(),
  reportError: vi.fn(),
  ErrorTypes: { AUDIO_VIDEO: 5000 },
}));

type Call = [name: string, ...values: any[]];

/** Notes every call; `tell` raises the engine's events. */
function createEngine() {
  const calls: Call[] = [];
  const listeners: Call[] = [];
  // Each name except `on` yields a recorder that returns undefined, so a test that needs a result
  // has to replace the method that would fetch it. The screen tests do that with
  // `getScreenCaptureList`.
  const engine = new Proxy({} as AvEngine, {
    get: (_target, name: string) =>
      name === 'on'
        ? (event: string, listener: () => void) => listeners.push([event, listener])
        : (...values: unknown[]) => void calls.push([name, ...values]),
  });
  // The name is dropped, so each entry is the list of arguments of one call. Expectations are
  // therefore arrays of arrays: `[[quality]]` is one call with one argument.
  const callsOf = (name: string) => calls.filter((call) => call[0] === name).map(([, ...values]) => values);
  return {
    calls,
    callsOf,
    engine,
    // Listeners run at once and in the order they were added. None is ever dropped, because `off`
    // would merely be noted in `calls`.
    tell(name: string, ...values: unknown[]) {
      for (const [event, listener] of listeners) if (event === name) listener(...values);
    },
  };
}

let shell: FakeShell;
let fake: ReturnType<typeof createEngine>;
let service: TrtcService;

/**
 * `roomId` is text here, while the engine is expected to get the number 7. The same text ends the
 * settings key `isFirstEnterRoom-7`.
 */
const options = (changes: Partial<RoomOptions> = {}): RoomOptions => ({
  appScene: AppScene.TRTCAppSceneVideoCall,
  userId: 'lt_1',
  roomId: '7',
  role: 0,
  lessonId: '1001',
  sdkInfo: { sdkAppId: 1, userSig: '' },
  onPlatform: true,
  isHiddenVideo: false,
  _trtcVideoOptions: {},
  domId: '',
  dom: null,
  ...changes,
});

beforeEach(() => {
  // Comes before the service is built, so that its timers run on the clock that the tests advance.
  vi.useFakeTimers();
  shell = installFakeShell();
  setActivePinia(createPinia());
  fake = createEngine();
  service = new TrtcService(fake.engine);
});
afterEach(() => void vi.useRealTimers());

test.each([
  { live: AppScene.TRTCAppSceneVideoCall, onPlatform: true, role: undefined, switches: [] },
  {
    live: AppScene.TRTCAppSceneLIVE,
    onPlatform: false,
    role: RoleType.TRTCRoleAudience,
    switches: [[RoleType.TRTCRoleAnchor]],
  },
])('in scene $live the role is $role', ({ live, onPlatform, role, switches }) => {
  service.enterRoom(options({ appScene: live, onPlatform }));
  expect(fake.callsOf('enterRoom')).toMatchObject([[{ roomId: 7, role }, live]]);
  // Only the audience of the second row has a role to change; in the first row the engine must not
  // be asked at all.
  service.switchAnchorRole();
  expect(fake.callsOf('switchRole')).toEqual(switches);
});

test('a lesson’s 0 keeps the usual value; the second stream runs at its own rate after a change', () => {
  const _trtcVideoOptions = { smallVideoFps: 0, smallVideoBitrate: 250, enableDoubleStream: true };
  service.enterRoom(options({ _trtcVideoOptions }));
  // The 0 for the frame rate gives way to 15, while the 250 for the bitrate is passed on.
  expect(fake.callsOf('setVideoEncoderParam')).toMatchObject([[{ videoFps: 15, videoBitrate: 250 }]]);
  service.enterRoom(options({ _trtcVideoOptions: { ..._trtcVideoOptions, smallVideoFps: 24 } }));
  service.bigVideoEncoderChanged();
  // One rate for each of the three steps: 15 in place of the 0, then the lesson's 24, then 15 once
  // the big stream's encoder has changed. The first argument is skipped.
  const rates = fake.callsOf('enableSmallVideoStream').map(([, params]) => params.videoFps);
  expect(rates).toEqual([15, 24, 15]);
});

// `later` is the total after five seconds, not an addition: who leaves again is told at once and
// not a second time.
test.each([
  { how: 'the first time', isFirst: true, reason: undefined, atOnce: 0, later: 1 },
  { how: 'again', isFirst: false, reason: undefined, atOnce: 1, later: 1 },
  { how: 'after class', isFirst: false, reason: 'afterClass' as const, atOnce: 0, later: 0 },
])('who leaves $how is told of it $later times', ({ isFirst, reason, atOnce, later }) => {
  // Has to be set before the room is entered and left.
  shell.settings['isFirstEnterRoom-7' as never] = isFirst as never;
  const told = vi.fn();
  service.on('on-exit-room', told);
  service.enterRoom(options());
  service.exitRoom(reason);
  // The fake engine raises nothing by itself, so leaving is complete only when the test says so.
  fake.tell('onExitRoom', 0);
  expect(told).toHaveBeenCalledTimes(atOnce);
  vi.advanceTimersByTime(5000);
  expect(told).toHaveBeenCalledTimes(later);
});

test('a refreshed class that the user’s next computer has taken over stays closed', () => {
  shell.settings['isFirstEnterRoom-7' as never] = false as never;
  const told = vi.fn();
  service.on('on-exit-room', told);
  service.enterRoom(options());
  // With the same setting, the row "again" above is told at once. Here the reason alone must keep
  // the listener silent, also after the wait.
  fake.tell('onExitRoom', LeaveReason.Removed);
  vi.advanceTimersByTime(5000);
  expect(told).not.toHaveBeenCalled();
});

test('the board’s own sender is neither shown nor heard', () => {
  const shown = vi.fn();
  service.on('start-remote-view', shown);
  fake.tell('onUserVideoAvailable', 'x_tic_push_user_1', 1);
  fake.tell('onUserAudioAvailable', 'x_tic_push_user_1', 1);
  // An ordinary member proves that the listener works, and that the engine's 0 arrives as false.
  // Without it, a service that reported nobody would pass too.
  fake.tell('onUserVideoAvailable', 'lu_1', 0);
  expect(shown.mock.calls).toEqual([['lu_1', false]]);
  expect(fake.callsOf('muteRemoteAudio')).toEqual([['x_tic_push_user_1', true]]);
});

test.each([
  { device: 'phone', terminal_type: 3, on_board: 0, stream: VideoStreamType.TRTCVideoStreamTypeSmall },
  {
    device: 'phone on the board',
    terminal_type: 3,
    on_board: 1,
    stream: VideoStreamType.TRTCVideoStreamTypeBig,
  },
  { device: 'desktop', terminal_type: 1, on_board: 0, stream: VideoStreamType.TRTCVideoStreamTypeBig },
])('of a $device stream $stream is fetched', ({ stream, terminal_type, on_board }) => {
  // Neither device is forbidden, so just the terminal and the place on the board differ between
  // the rows.
  const rights = { is_forbid_camera: 0, is_forbid_microphone: 0 };
  service.renderVideo(
    { user_id: 'lu_1', terminal_type, on_board, ...rights } as never,
    document.createElement('div'),
  );
  expect(fake.callsOf('setRemoteVideoStreamType')).toEqual([['lu_1', stream]]);
});

// The quality follows the level even when suppression is off: 0 at 60 still gives music quality.
// Only the echo request then loses its level, while the stored setting keeps it.
test.each([
  { enable: 1, level: 100, quality: AudioQuality.TRTCAudioQualityDefault, echo: { enable: 1, level: 100 } },
  { enable: 1, level: 60, quality: AudioQuality.TRTCAudioQualityMusic, echo: { enable: 1, level: 60 } },
  { enable: 0, level: 60, quality: AudioQuality.TRTCAudioQualityMusic, echo: { enable: 0 } },
] as const)('noise suppression $enable at $level', ({ enable, level, quality, echo }) => {
  service.sound.setAECConfig({ enable, level });
  expect(service.sound.getAECConfig()).toEqual({ enable, level });
  expect(fake.callsOf('startLocalAudio')).toEqual([[quality]]);
  // The engine takes these requests as JSON text. Parsing them makes the order of keys irrelevant,
  // but the order of the three requests still counts.
  const requests = fake.callsOf('callExperimentalAPI').map(([text]) => JSON.parse(text));
  expect(requests).toEqual([
    { api: 'enableAudioANS', params: { enable } },
    { api: 'enableAudioAGC', params: { enable } },
    { api: 'enableAudioAEC', params: echo },
  ]);
});

test('the own share keeps its sound when somebody else’s screen goes', async () => {
  const source = { sourceId: 's1', sourceName: 'Screen', type: 1 };
  service.screens.getScreenCaptureList = () => [source as never];
  // Loads the sources first: a selection is accepted only for an id among them, hence false for
  // `unknown`.
  await service.screens.onStartScreenCapture(true);
  expect(service.screens.onSelectScreenCapture('unknown')).toBe(false);
  expect(service.screens.onSelectScreenCapture('s1')).toBe(true);
  service.screens.stopRemoteSubStreamView('lu_1');
  // The loopback belongs to the own share, so closing another member's view must leave it running.
  // Only `stopScreenCapture` ends it.
  expect(fake.callsOf('stopSystemAudioLoopback')).toEqual([]);
  service.screens.stopScreenCapture();
  expect(fake.callsOf('stopSystemAudioLoopback')).toHaveLength(1);
});

test('the recording follows a source once it is captured, not one that was called off', async () => {
  const source = (sourceId: string) => ({ sourceId, sourceName: sourceId, type: 1 }) as never;
  service.screens.getScreenCaptureList = () => [source('s1'), source('s2')];
  await service.screens.onStartScreenCapture(true);
  shell.settings.shareRecordWindowId = 9;
  // A function, because `sent` grows during the test: each call reads the messages to window 9
  // anew.
  const followed = () => shell.sent.filter(({ to }) => to === 9).map(({ values }) => values[0]);
  service.screens.onSelectScreenCapture('s1');
  // Selecting alone sends nothing. The message for `s1` goes out when the engine reports the
  // start; `s2` is cancelled before that and never appears.
  expect(followed()).toEqual([]);
  fake.tell('onScreenCaptureStarted', 1);
  service.screens.onSelectScreenCapture('s2');
  fake.tell('onScreenCaptureCancelled');
  expect(followed()).toEqual([{ type: 'switchWindow', data: source('s1') }]);
});

test('steady speech shows a border, a short noise or pause changes nothing', () => {
  const state = { count: 0, isShowRectangle: false };
  const hear = (volume: number, times: number) => {
    for (let report = 0; report < times; report++) countReport(state, volume);
    return state.isShowRectangle;
  };
  // The calls run from left to right on one shared state, so their order matters. At 41, 13
  // reports are too few and the 14th shows the border; at 40, 12 keep it and the 13th removes it.
  // A single 90 then starts from nothing.
  expect([hear(41, 13), hear(41, 1), hear(40, 12), hear(40, 1), hear(90, 1)]).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
});

test('who leaves while speaking is no longer shown as speaking', () => {
  // The mark is set on the element whose class ends in the user's id.
  document.body.innerHTML = '<li class="video-drag-lt_2"></li>';
  const isShown = () => document.querySelector('li')!.hasAttribute('data-speaking');
  const volumes = [{ userId: 'lt_2', volume: 80 }];
  // 14 reports are just enough for the border, as the test above counts them.
  for (let report = 0; report < 14; report++) fake.tell('onUserVoiceVolume', volumes, 1, 80);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(5000);
  expect(isShown()).toBe(false);
  // Once nobody is shown as speaking, no timer may go on running.
  expect(vi.getTimerCount()).toBe(0);
});
