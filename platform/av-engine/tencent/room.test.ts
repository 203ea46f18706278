/*
 * Checks the room against a fake SDK client: what it asks for and in which order, and which engine
 * events come out of what the client raises. Each entry into a room makes another `FakeClient`, so
 * `clients` lists the attempts in order, while `heard` collects the events of the room across all
 * of them. Tests set `answers` to let a call fail or hang, raise SDK events by hand and move a
 * faked clock, so pauses and time limits pass without waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppScene, RoleType } from '../constants';
import type { AvEngineEvents } from '../contract';
import { EngineEventHub } from '../events';
import { TencentRoom } from './room';
import type { RtcClient } from './sdk';

const { TRTCRoleAnchor: anchor, TRTCRoleAudience: audience } = RoleType;
const { TRTCAppSceneLIVE: live, TRTCAppSceneVideoCall: call } = AppScene;

/** Records what the SDK is asked for, and raises its events. */
class FakeClient {
  /**
   * In the order of the calls, each as the method's name followed by its arguments.
   */
  readonly asked: [name: string, ...values: unknown[]][] = [];
  /**
   * Looked up at the moment of the call, so a test can change an answer midway. A method without
   * one returns undefined, which the room can await like a success.
   */
  readonly answers: Record<string, () => unknown> = {};
  /**
   * Holds one handler for each event; registering a second for the same event would replace the
   * first.
   */
  private readonly handlers = new Map<string, (event: object) => void>();

  /**
   * Answers to any method name, so the fake needs no list of the SDK's methods. `on` and `off` are
   * handled apart and do not appear in `asked`.
   */
  readonly client = new Proxy({} as RtcClient, {
    get: (_target, name: string) => {
      if (name === 'on') return (event: string, handler: () => void) => this.handlers.set(event, handler);
      if (name === 'off') return () => this.handlers.clear();
      return (...values: unknown[]) => {
        this.asked.push([name, ...values]);
        return this.answers[name]?.();
      };
    },
  });

  raise(event: string, data: object = {}): void {
    this.handlers.get(event)?.(data);
  }

  /** The values of each call of this name. */
  of(name: string): unknown[][] {
    return this.asked.filter(([asked]) => asked === name).map(([, ...values]) => values);
  }
}

const fakeTrack = (kind = 'video') => {
  // Each clone is a new fake with its own `stop` spy, which lets tests tell the room's copy from
  // the source.
  const track = { kind, enabled: true, stop: vi.fn(), clone: (): MediaStreamTrack => fakeTrack(kind) };
  return track as unknown as MediaStreamTrack;
};

let clients: FakeClient[];
let heard: unknown[][];
let room: TencentRoom;
/**
 * Shared by all tests, so a test that looks at its calls clears it first.
 */
const onTrack = vi.fn();

beforeEach(() => {
  // Has to come before the room is made and used, so that its timers run on the faked clock.
  vi.useFakeTimers();
  clients = [];
  heard = [];
  const events = new EngineEventHub();
  const names: (keyof AvEngineEvents)[] = [
    'onEnterRoom',
    'onExitRoom',
    'onSwitchRole',
    'onError',
    'onConnectionLost',
    'onConnectionRecovery',
    'onRemoteUserEnterRoom',
    'onRemoteUserLeaveRoom',
    'onUserAudioAvailable',
    'onUserVideoAvailable',
    'onUserSubStreamAvailable',
  ];
  // Each event is noted as its name followed by its values, which makes order and content
  // comparable in one array.
  for (const name of names) events.on(name, (...values: unknown[]) => heard.push([name, ...values]));
  const createClient = () => {
    clients.push(new FakeClient());
    return clients.at(-1)!.client;
  };
  room = new TencentRoom({ events, onTrack, onTestSources: () => {}, createClient });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Lets pending promises run, and timers that are due within a millisecond.
 */
const settle = () => vi.advanceTimersByTimeAsync(1);

/**
 * Returns the newest client, the one that belongs to this entry.
 */
async function enter(scene = live, role = anchor): Promise<FakeClient> {
  room.enter({ appId: 1, roomId: 5, userId: 'lu_ben', userSig: 'signature', scene, role });
  await settle();
  return clients.at(-1)!;
}

test.each([
  ['a call', call, anchor, 'rtc', 'anchor'],
  ['a live scene on stage', live, anchor, 'live', 'anchor'],
  ['a live scene as audience', live, audience, 'live', 'audience'],
])('%s is entered as such', async (_name, scene, role, sceneName, roleName) => {
  const client = await enter(scene, role);
  expect(client.of('enterRoom')).toEqual([
    [expect.objectContaining({ roomId: 5, userSig: 'signature', scene: sceneName, role: roleName })],
  ]);
  // The number is not fixed here; a refused entry gives -3301 instead, as a later test shows.
  expect(heard).toEqual([['onEnterRoom', expect.any(Number)]]);
});

test('the audience sends nothing until it comes on stage, and again when it goes', async () => {
  // Published before there is a client: the tracks are kept and must go out later without being
  // published again.
  room.publish('audio', { track: fakeTrack('audio') });
  room.publish('video', { track: fakeTrack() });
  const client = await enter(live, audience);
  expect(client.of('startLocalVideo')).toEqual([]);
  expect(room.sendCommand(1, 'up')).toBe(false);

  room.setRole(anchor);
  await settle();
  const names = client.asked.map(([name]) => name);
  // The order matters: the role comes first, and only then are the kept tracks started.
  expect(names.slice(-3)).toEqual(['switchRole', 'startLocalAudio', 'startLocalVideo']);
  expect(room.sendCommand(1, 'up')).toBe(true);

  room.setRole(audience);
  await settle();
  // On the way back the role is switched first as well, and the tracks are stopped after it.
  expect(client.asked.map(([name]) => name).slice(-3)).toEqual([
    'switchRole',
    'stopLocalAudio',
    'stopLocalVideo',
  ]);
  expect(room.sendCommand(1, 'up')).toBe(false);
  expect(heard.slice(1)).toEqual(Array(2).fill(['onSwitchRole', 0, '']));
});

// Follows the copies that the sender hands to the SDK: a new one for each source, with the one
// before stopped once it has been replaced.
test('another picture of the same kind goes out without a new start, and what went out is let go', async () => {
  const [first, second] = [fakeTrack(), fakeTrack()];
  room.publish('sub', { track: first });
  const client = await enter();
  room.publish('sub', { track: second, paused: true });
  await settle();
  // The start comes first and the update second, so `sent[0]` is the copy of `first` and `sent[1]`
  // that of `second`.
  const sent = [...client.of('startScreenShare'), ...client.of('updateScreenShare')].map(
    ([config]) => (config as { option: { videoTrack: MediaStreamTrack } }).option.videoTrack,
  );
  expect(sent).toHaveLength(2);
  expect(sent[0]!.stop).toHaveBeenCalled();
  // A pause reaches the cloud as a disabled copy; the channel goes on running.
  expect(sent[1]!.enabled).toBe(false);

  // The encoding of a screen share is fixed while it runs, so this takes a stop and a start. The
  // bitrate of 2,000,000 arrives as 2000.
  room.setEncoding('sub', { maxBitrate: 2_000_000, width: 1920, height: 1080 });
  await settle();
  expect(client.asked.slice(-2)).toMatchObject([
    ['stopScreenShare'],
    ['startScreenShare', { option: { profile: { width: 1920, height: 1080, bitrate: 2000 } } }],
  ]);
  room.publish('sub');
  await settle();
  expect(client.asked.at(-1)).toEqual(['stopScreenShare']);
  // Only copies are ever stopped; the source belongs to whoever published it.
  expect(first.stop).not.toHaveBeenCalled();
});

test('a picture that the SDK did not take is offered anew with its next change', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const client = await enter();
  // The message stands for a text with a secret in it; the warning expected below must hold the
  // code alone.
  client.answers.startLocalVideo = () => Promise.reject({ code: 5300, message: 'signature' });
  room.publish('video', { track: fakeTrack() });
  await settle();
  room.publish('video', { track: fakeTrack() });
  await settle();
  // Two starts and no update: a failed start forgets its copy, so the next picture begins anew.
  expect(client.of('startLocalVideo')).toHaveLength(2);
  expect(warn).toHaveBeenLastCalledWith('The cloud did not take our video: 5300');

  // Now a start works and the update after it fails, which leaves an older copy to be cleaned up.
  client.answers.startLocalVideo = () => undefined;
  client.answers.updateLocalVideo = () => Promise.reject({ code: 5300 });
  room.publish('video', { track: fakeTrack() });
  await settle();
  const [{ option }] = client.of('startLocalVideo').at(-1) as [{ option: { videoTrack: MediaStreamTrack } }];
  room.publish('video', { track: fakeTrack() });
  await settle();
  // It would keep the camera on.
  expect(option.videoTrack.stop).toHaveBeenCalledOnce();
});

test('what others publish is received as subscribed, also when that was wished before', async () => {
  // Both wishes are made before there is a client and must be applied as soon as the member
  // publishes.
  room.subscribePicture('lt_anna', 'video', { on: true, small: true });
  room.muteSound('lt_anna', true);
  const client = await enter();
  client.raise('remote-user-enter', { userId: 'lt_anna' });
  client.raise('remote-audio-available', { userId: 'lt_anna' });
  client.raise('remote-video-available', { userId: 'lt_anna', streamType: 'main' });
  client.raise('remote-video-available', { userId: 'lt_anna', streamType: 'sub' });
  await settle();
  const camera = { userId: 'lt_anna', streamType: 'main' };
  expect(client.of('muteRemoteAudio')).toEqual([['lt_anna', true]]);
  // Only the camera is started. The screen is published too, but nobody has subscribed to it.
  expect(client.of('startRemoteVideo')).toEqual([[{ ...camera, option: { small: true } }]]);

  const [picture, sound] = [fakeTrack(), fakeTrack('audio')];
  // The room takes tracks from these getters and not from the event, so they have to answer before
  // `track` is raised.
  client.answers.getVideoTrack = () => picture;
  client.answers.getAudioTrack = () => sound;
  client.raise('track', { ...camera, track: picture });
  client.raise('track', { ...camera, track: sound });
  expect(room.track('lt_anna', 'video')).toBe(picture);
  // The sound has arrived but is muted, so it is withheld until `muteSound` lifts that.
  expect(room.track('lt_anna', 'audio')).toBeUndefined();
  onTrack.mockClear();
  room.muteSound('lt_anna', false);
  expect(room.track('lt_anna', 'audio')).toBe(sound);
  expect(onTrack).toHaveBeenCalledWith('lt_anna');
  room.subscribePicture('lt_anna', 'video', { small: false });
  await settle();
  expect(client.of('updateRemoteVideo')).toMatchObject([[{ option: { small: false } }]]);
  room.subscribePicture('lt_anna', 'video', { on: false });
  await settle();
  expect(client.of('stopRemoteVideo')).toEqual([[camera]]);

  // Reason 3 is not one of `LeaveReason`, so it is reported as 0. The streams end first, the
  // member last.
  client.raise('remote-user-exit', { userId: 'lt_anna', reason: 3 });
  expect(room.track('lt_anna', 'video')).toBeUndefined();
  expect(heard.slice(1)).toEqual([
    ['onRemoteUserEnterRoom', 'lt_anna'],
    ['onUserAudioAvailable', 'lt_anna', 1],
    ['onUserVideoAvailable', 'lt_anna', 1],
    ['onUserSubStreamAvailable', 'lt_anna', 1],
    ['onUserAudioAvailable', 'lt_anna', 0],
    ['onUserVideoAvailable', 'lt_anna', 0],
    ['onUserSubStreamAvailable', 'lt_anna', 0],
    ['onRemoteUserLeaveRoom', 'lt_anna', 0],
  ]);
});

test('a room that the SDK gives up is entered again in the same role, until that works or the user leaves', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const first = await enter(live, audience);
  // The role changes after the entry, so that the return below shows which of the two it uses.
  room.setRole(anchor);
  await settle();
  first.raise('remote-user-enter', { userId: 'lt_anna' });
  first.raise('remote-video-available', { userId: 'lt_anna', streamType: 'main' });
  heard = [];
  first.raise('error', { code: 5400, extraCode: 5502, message: 'signature' });
  // The loss is told first; then everyone in the room leaves with reason 1, since a return reports
  // them anew.
  expect(heard).toEqual([
    ['onConnectionLost'],
    ['onUserVideoAvailable', 'lt_anna', 0],
    ['onRemoteUserLeaveRoom', 'lt_anna', 1],
  ]);
  expect(await room.figures()).toMatchObject({ isConnected: false });

  // The next client exists as soon as the room is lost, but enters only after the pause, so its
  // refusal can still be set here.
  clients[1]!.answers.enterRoom = () => Promise.reject({ code: 5400, message: 'signature' });
  // Holds two pauses of 2 seconds: the second client fails after the first pause, the third gets
  // in after the next.
  await vi.advanceTimersByTimeAsync(5_000);
  expect(clients.map((client) => client.of('enterRoom').length)).toEqual([1, 1, 1]);
  expect(clients[2]!.of('enterRoom')).toMatchObject([[{ userSig: 'signature', role: 'anchor' }]]);
  // One recovery for the whole break; the failed attempt in between raises no event.
  expect(heard.slice(3)).toEqual([['onConnectionRecovery']]);
  expect(warn.mock.lastCall).toEqual(['Not back in the room: 5400']);

  // Lost once more, but this time the user leaves during the pause, so the client that was waiting
  // must never enter.
  clients[2]!.raise('error', { code: 5400 });
  room.exit();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(clients.at(-1)!.of('enterRoom')).toEqual([]);
});

test('a role that the cloud did not give is asked for again', async () => {
  const client = await enter(live, audience);
  client.answers.switchRole = () => Promise.reject({ code: 5400 });
  room.setRole(anchor);
  await settle();
  client.answers.switchRole = () => undefined;
  // Long enough for the second request; the count of 2 also shows that nothing more is asked once
  // the role is given.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(client.of('switchRole')).toHaveLength(2);
  expect(heard.slice(1)).toEqual([
    ['onSwitchRole', -3301, 'Role not switched: 5400'],
    ['onSwitchRole', 0, ''],
  ]);
  expect(room.sendCommand(1, 'up')).toBe(true);
});

test('an error that the SDK gets over does not end the room', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  (await enter()).raise('error', { code: 5500, extraCode: 5501 });
  // Only the `onEnterRoom` of the entry itself: the error ends up as a warning and raises no
  // event.
  expect(heard).toHaveLength(1);
  expect(warn).toHaveBeenCalledOnce();
});

test('an entry that is refused or stays without an answer fails with the known code and without secrets', async () => {
  const entry = { appId: 1, roomId: 5, userId: 'lu_ben', userSig: 'signature', scene: live, role: anchor };
  room.enter(entry);
  // `enter` creates the client at once but asks it for the room a little later, so the answer is
  // set in time.
  clients[0]!.answers.enterRoom = () => Promise.reject({ code: 5400, message: 'userSig: signature' });
  await settle();
  room.enter(entry);
  // A promise that never settles, so only the room's own time limit can end this attempt.
  clients[1]!.answers.enterRoom = () => new Promise(() => {});
  await vi.advanceTimersByTimeAsync(15_000);
  // A failed entry also gives up its client, each exactly once.
  expect(clients.map((client) => client.of('destroy').length)).toEqual([1, 1]);
  expect(heard).toEqual([
    ['onError', -3301, 'The room does not let us in: 5400'],
    ['onEnterRoom', -3301],
    ['onError', -3301, 'The room does not let us in: no answer in time'],
    ['onEnterRoom', -3301],
  ]);
});

test('who enters anew waits until the room before is left; only the new entry is heard of', async () => {
  const first = await enter();
  let leave = () => {};
  // Keeps the first room from being left until the test calls `leave`.
  first.answers.exitRoom = () => new Promise<void>((done) => (leave = done));
  room.exit();
  const second = await enter();
  expect(second.of('enterRoom')).toEqual([]);
  // Comes from a room that the user has already left, so it must not lead to a second
  // `onExitRoom`.
  first.raise('kicked-out');
  leave();
  await settle();
  expect(first.of('destroy')).toHaveLength(1);
  expect(second.of('enterRoom')).toHaveLength(1);
  expect(heard.map(([name]) => name)).toEqual(['onEnterRoom', 'onExitRoom', 'onEnterRoom']);
});
