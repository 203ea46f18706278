// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import type { AvEngine, ScreenSource } from '@platform/av-engine';
import { useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import type { RoomOptions } from '../room-options';
import { LiveAvService } from './av-service';

/**
 * Maps the name of an engine method to the argument lists of its calls, oldest first. A method
 * that was not called has no entry, so tests look for `undefined` and not for an empty list.
 */
type Calls = Record<string, unknown[][]>;
let calls: Calls;
let tell: (event: string, ...values: unknown[]) => void;
let service: LiveAvService;

const SCREEN = { type: 1, sourceId: 's1', sourceName: 'Screen 1' } as ScreenSource;
const OWN_WINDOW = { type: 0, sourceId: 'w1', sourceName: 'Live-Brinvo助手' } as ScreenSource;

/** An engine that writes down what it is told. */
function fakeEngine(): AvEngine {
  const listeners: [string, (...values: unknown[]) => void][] = [];
  calls = {};
  // Listeners run inside `tell`, in the order in which they were registered, so a test can check
  // the outcome of a plain event on the next line.
  tell = (event, ...values) => {
    for (const [name, listener] of listeners) if (name === event) listener(...values);
  };
  // Whatever method the service asks for exists here. Except for the two named below, it records
  // its arguments and returns `undefined`; code that comes to need a return value has to get a
  // case of its own.
  return new Proxy({} as AvEngine, {
    get: (_target, name: string) => {
      if (name === 'on') return (event: string, listener: () => void) => listeners.push([event, listener]);
      if (name === 'getScreenCaptureSources') return () => [SCREEN, OWN_WINDOW];
      return (...values: unknown[]) => void (calls[name] ??= []).push(values);
    },
  });
}

beforeEach(() => {
  // The stores come first, because `SoundRules` reads them while it is being constructed.
  // `fakeEngine` also starts a new `calls`, so no test sees the records of another.
  openLive();
  service = new LiveAvService(fakeEngine());
});

test('a teacher is heard once he is on stage, with his microphone on, also beside a second teacher', async () => {
  const volume = () => calls.setAudioCaptureVolume?.at(-1)?.[0];
  // `watchEffect` runs once at construction, so a volume is told before anything has changed.
  expect(volume()).toBe(0);
  useMulTeachersModule().setOnlineUsers([teacher(OWN_ID), teacher('u_other')]);
  // Vue collects changes and runs the watchers later in one go; without this wait the old calls
  // would still be the last ones.
  await nextTick();
  expect([volume(), calls.startLocalAudio?.length]).toEqual([100, 1]);
  useStatusBarModule().micOn = false;
  await nextTick();
  expect(volume()).toBe(0);
  // Leaving the stage and switching the microphone on fall into the same tick. The volume stays 0
  // because it needs both the stage and the switch.
  useMulTeachersModule().setOnlineUsers([teacher(OWN_ID, { on_stage: 0 })]);
  useStatusBarModule().micOn = true;
  await nextTick();
  expect([volume(), calls.stopLocalAudio?.length]).toEqual([0, 1]);
  // A test is nobody else's.
  service.devices.startMicDeviceTest(300);
  await nextTick();
  expect([volume(), calls.startLocalAudio?.length]).toEqual([0, 1]);
});

test('whoever has left is neither seen nor heard, whatever his window still shows', async () => {
  service.enterRoom({ roomId: '1', sdkInfo: {} } as never);
  service.exitRoom();
  service.startLocalPreview(document.createElement('div'));
  useMulTeachersModule().setOnlineUsers([teacher(OWN_ID)]);
  await nextTick();
  // The preview was asked for and the teacher put on stage after the exit, yet neither camera nor
  // microphone may have been started.
  expect([calls.stopLocalPreview?.length, calls.startLocalPreview, calls.startLocalAudio]).toEqual([
    1,
    undefined,
    undefined,
  ]);
});

test('whoever is refused the way back into the room comes with the signature of that time', () => {
  // Has to come before `enterRoom`, so that timers set from then on obey `advanceTimersByTime`.
  vi.useFakeTimers();
  const options = { roomId: '1', sdkInfo: { userSig: 'old' } } as RoomOptions;
  service.enterRoom(options);
  tell('onEnterRoom', 5);
  tell('onExitRoom', 2);
  vi.advanceTimersByTime(60_000);
  // An exit without a lost connection before it leads to no second entry, even after a minute.
  expect(calls.enterRoom).toHaveLength(1);
  const recovered = vi.fn();
  service.on('onConnectionRecovery', recovered);
  tell('onConnectionLost');
  tell('onError', -3301, '');
  tell('onExitRoom', 2);
  // Changes the very object that was passed to `enterRoom`. The second entry must read the
  // signature when it happens; one kept from the first entry would still be "old".
  options.sdkInfo.userSig = 'new';
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(recovered).not.toHaveBeenCalled();
  tell('onEnterRoom', 5);
  expect(recovered).toHaveBeenCalledOnce();
  expect(calls.enterRoom?.map(([params]) => params)).toMatchObject([
    { userSig: 'old', returns: false },
    { userSig: 'new', returns: true },
  ]);
});

test('at a round table the host is always heard, others while their microphone is on', async () => {
  useRoomModule().setRoomInfo({ is_round_table_on: 1, round_table_main_user_id: 'u_host' });
  useMulTeachersModule().setOnlineUsers([
    teacher('u_host', { mic_on: 0 }),
    teacher('u_guest', { mic_on: 0 }),
    teacher('u_student', { role_type: 2, connect_state: 3 }),
    teacher('u_looking_on', { on_stage: 0 }),
  ]);
  await nextTick();
  // Online users are gone through before connected ones, so the onlooker is muted first. The host
  // has `mic_on` 0 like the guest, but `round_table_main_user_id` exempts him from that.
  expect(calls.muteRemoteAudio).toEqual([
    ['u_looking_on', true],
    ['u_host', false],
    ['u_guest', true],
    ['u_student', false],
  ]);
});

test('beside a second teacher a student is still heard as soon as he speaks', async () => {
  for (const mic_on of [0, 1]) {
    const student = teacher('u_student', { role_type: 2, connect_state: 3, mic_on });
    useMulTeachersModule().setOnlineUsers([teacher(OWN_ID), teacher('u_other', { on_stage: 0 }), student]);
    await nextTick();
  }
  // The engine is told of changes alone.
  expect(calls.muteRemoteAudio).toEqual([
    ['u_other', true],
    ['u_student', true],
    ['u_student', false],
  ]);
});

test('a chosen screen is shared once the browser has asked, and never the own window', () => {
  const told: string[] = [];
  for (const name of ['started', 'stopped'] as const) service.screen.on(name, () => void told.push(name));
  expect(service.screen.getSources()).toEqual([SCREEN]);
  service.screen.choose(SCREEN);
  expect([service.screen.current.state, told]).toEqual(['chosen', []]);
  tell('onScreenCaptureCancelled');
  // "stopped" is told although "started" never was: whoever reacted to the choice has to learn
  // that nothing comes of it.
  expect([service.screen.current.state, told]).toEqual(['none', ['stopped']]);
  service.screen.choose(SCREEN);
  tell('onScreenCaptureStarted', 1);
  // Choosing again while a share runs replaces the pending source and leaves the state at
  // "started", so the cancellation that follows gives up the new source alone.
  service.screen.choose(SCREEN);
  tell('onScreenCaptureCancelled');
  expect(service.screen.current.state).toBe('started');
  service.screen.stop();
  // `stop` has already set the state to "none", so the engine's late event ends nothing and
  // "stopped" is not told twice.
  tell('onScreenCaptureStopped', 0);
  expect(told).toEqual(['stopped', 'started', 'stopped']);
});

test('the whiteboard has a stream of its own and is nobody in the room', () => {
  const entered = vi.fn();
  service.on('onRemoteUserEnterRoom', entered);
  tell('onRemoteUserEnterRoom', 'tic_record_user_1_2');
  tell('onUserAudioAvailable', 'tic_record_user_1_2', 1);
  tell('onRemoteUserEnterRoom', 'u_2');
  expect(entered.mock.calls).toEqual([['u_2']]);
  expect(calls.muteRemoteAudio).toEqual([['tic_record_user_1_2', true]]);
});

// Level 2 with camera and screen: the camera drops to its fixed 400 kbit/s, while the screen takes
// row 2 of its own table, 1800. A shared whiteboard without a camera needs no encoder settings at
// all.
test.each([
  ['camera', undefined, 3, { videoFps: 30, videoBitrate: 1600 }, undefined],
  ['camera', 'screen', 2, { videoFps: 24, videoBitrate: 400 }, { videoBitrate: 1800 }],
  ['no camera', 'screen', 1, undefined, { videoBitrate: 1200 }],
  ['no camera', 'board', 3, undefined, undefined],
] as const)('%s and %s at level %i', (own, shared, level, camera, screen) => {
  Object.assign(useStatusBarModule(), { shared, iscameraOn: own === 'camera' });
  service.setVideoModel(level);
  const sent = (name: string) => calls[name]?.[0]?.[0];
  if (camera) expect(sent('setVideoEncoderParam')).toMatchObject(camera);
  else expect(sent('setVideoEncoderParam')).toBeUndefined();
  if (screen) expect(sent('setSubStreamEncoderParam')).toMatchObject(screen);
  else expect(sent('setSubStreamEncoderParam')).toBeUndefined();
});
