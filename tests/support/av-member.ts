/*
 * Wraps an engine so that a test can wait for its events and look at its pictures. `AvMember`
 * records events from its creation on, and `next` searches that record, so an event that came
 * before the question is still found. `lookAt` and `movement` work apart from it, on the views in
 * the page that `addView` makes.
 */
import { wait } from '@common/wait';
import { createLocalAvPlatform, type AvEngine, type AvEngineEvents, type AvHost } from '@platform/av-engine';

export interface AvAccount {
  address: string;
  appId: number;
  roomId: number;
  userId: string;
  userSig: string;
  scene?: number;
  role?: number;
}

/**
 * A union with one tuple for each event: its name, followed by the values of just that event.
 */
export type AvEventRecord = {
  [Name in keyof AvEngineEvents]: [Name, ...AvEngineEvents[Name]];
}[keyof AvEngineEvents];

/**
 * Types are gone at run time, so the names have to be listed. The type rejects a wrong name but
 * not a missing one, and an event left out here is never recorded.
 */
const EVENTS: (keyof AvEngineEvents)[] = [
  'onEnterRoom',
  'onExitRoom',
  'onSwitchRole',
  'onError',
  'onWarning',
  'onRemoteUserEnterRoom',
  'onRemoteUserLeaveRoom',
  'onUserVideoAvailable',
  'onUserAudioAvailable',
  'onUserSubStreamAvailable',
  'onFirstVideoFrame',
  'onFirstAudioFrame',
  'onUserVoiceVolume',
  'onTestMicVolume',
  'onTestSpeakerVolume',
  'onDeviceChange',
  'onDeviceOpened',
  'onNetworkQuality',
  'onStatistics',
  'onRecvCustomCmdMsg',
  'onScreenCaptureStarted',
  'onScreenCaptureCancelled',
  'onScreenSourcesRefreshed',
  'onScreenCapturePaused',
  'onScreenCaptureResumed',
  'onScreenCaptureStopped',
  'onConnectionLost',
  'onTryToReconnect',
  'onConnectionRecovery',
  'onSystemAudioLoopbackError',
  'onSetMixTranscodingConfig',
];

/** One client with its engine, and all events of the engine. */
export class AvMember {
  /**
   * Grows only at the end, so its length at one moment can serve later as `since`.
   */
  readonly heard: AvEventRecord[] = [];

  constructor(readonly engine: AvEngine) {
    for (const name of EVENTS) {
      engine.on(name, (...values: unknown[]) =>
        this.heard.push([name, ...values] as unknown as AvEventRecord),
      );
    }
  }

  static async create(account: AvAccount, host?: AvHost): Promise<AvMember> {
    const platform = createLocalAvPlatform({ address: account.address, host });
    await platform.prepare();
    return new AvMember(platform.createEngine());
  }

  enter({ appId, roomId, userId, userSig, scene = 0, role }: Omit<AvAccount, 'address'>): Promise<unknown[]> {
    this.engine.enterRoom({ sdkAppId: appId, roomId, userId, userSig, role }, scene);
    return this.next('onEnterRoom');
  }

  /** The first event of that name, and with these first values, from `since` on. */
  async next(name: keyof AvEngineEvents, values: unknown[] = [], since = 0): Promise<unknown[]> {
    for (;;) {
      const found = this.heard
        .slice(since)
        .find(([heard, ...rest]) => heard === name && values.every((value, index) => value === rest[index]));
      if (found) return found.slice(1);
      await wait(5);
    }
  }

  count(name: keyof AvEngineEvents): number {
    return this.heard.filter(([heard]) => heard === name).length;
  }
}

export function addView(
  id: string,
  style = 'width: 320px; height: 180px; display: inline-block',
): HTMLElement {
  const view = document.createElement('div');
  view.id = id;
  view.style.cssText = style;
  document.body.append(view);
  return view;
}

const [ACROSS, DOWN] = [32, 18];

/** The picture in a view, scaled to 32 × 18 pixels of red, green and blue; empty without a picture. */
export function lookAt(id: string): number[] {
  const video = document.getElementById(id)?.firstChild;
  if (!(video instanceof HTMLVideoElement) || !video.videoWidth) return [];
  const context = new OffscreenCanvas(ACROSS, DOWN).getContext('2d')!;
  context.drawImage(video, 0, 0, ACROSS, DOWN);
  // Each fourth value is the opacity and is dropped, which leaves 32 × 18 × 3 = 1728 values.
  return [...context.getImageData(0, 0, ACROSS, DOWN).data].filter((_, at) => at % 4 !== 3);
}

const MOVES = 6;
/** More than one, since a busy machine skips pictures. */
const LOOKS = 15;

/** Number of pixel values that change within a moment; 0 also without a picture. */
export async function movement(id: string): Promise<number> {
  // Later looks are compared with this first one, not with each other, so slow changes add up.
  const before = lookAt(id);
  for (let look = 1; ; look++) {
    await wait(200);
    const after = lookAt(id);
    // Differences up to 24 pass as noise. A value missing in the later look counts as unchanged,
    // so a picture that vanishes is no movement.
    const changes = before.filter((value, at) => Math.abs(value - (after[at] ?? value)) > 24).length;
    // Returns as soon as 6 values have changed, otherwise after 15 looks, about 3 seconds, with
    // the count of the last one.
    if (changes >= MOVES || look === LOOKS) return changes;
  }
}
