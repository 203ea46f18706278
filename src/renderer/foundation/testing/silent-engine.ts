/*
 * Imitates an audio and video engine with timers and events, without devices or pictures. The
 * page's calls reach the functions in `known` through a proxy, and their outcome comes back later
 * through `emit`, which a test can also call itself. A screen capture goes through two timed
 * stages, the picker and then the start, and can be stopped in either. `sent` is updated along the
 * way, so a test can read what others would get.
 */
import type { AvEngine, AvEngineEvents, AvPlatform, ScreenSource } from '@platform/av-engine';
import { CAPTURE_STOPPED, CAPTURED } from '@platform/av-engine/constants';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';

const PICTURE = { buffer: new Uint8ClampedArray(), width: 0, height: 0, length: 0 };
const SCREEN: ScreenSource = {
  ...{ sourceId: 'screen', sourceName: 'Screen', type: 1, isMinimizeWindow: false },
  ...{ thumbBGRA: PICTURE, iconBGRA: PICTURE },
};

/** How the browser's picker ends, and after how long. The capture begins a moment later. */
export interface Pick {
  ms: number;
  outcome: 'screen' | 'cancelled' | 'refused by the system';
  /**
   * Counted from the end of the picker; 0 if left out.
   */
  startMs?: number;
}

/** An engine that enters every room and shows nothing. */
export function createSilentEngine(
  pick: () => Pick = () => ({ ms: 500, outcome: 'screen' }),
  onPicked = () => {},
) {
  const handlers = new Map<string, ((...values: never[]) => void)[]>();
  const emit = <Event extends keyof AvEngineEvents>(event: Event, ...values: AvEngineEvents[Event]) =>
    handlers.get(event)?.forEach((handler) => handler(...(values as never[])));
  const move = (isInside: boolean) => {
    if (isInside) emit('onEnterRoom', 100);
    else emit('onExitRoom', 0);
  };
  const known: Record<string, unknown> = {
    // A new array for each addition, so a handler added during `emit` waits for the next event.
    on: (event: string, handler: () => void) =>
      handlers.set(event, [...(handlers.get(event) ?? []), handler]),
    enterRoom: () => setTimeout(() => move(true), 100),
    exitRoom: () => setTimeout(() => move(false), 100),
  };
  /** State of this client that others get. */
  const sent = { screen: false, computerSound: false, camera: false, microphone: false, volume: 100 };
  // Timer of the stage that is pending, first the picker's end and then the capture's begin. Once
  // the capture runs it is undefined, by which `stopScreenCapture` tells a pending start from a
  // running capture.
  let starting: NodeJS.Timeout | undefined;
  let isPicking = false;
  const cancel = () => {
    starting = undefined;
    isPicking = false;
    emit('onScreenCaptureCancelled');
  };
  const begin = () => {
    starting = undefined;
    sent.screen = true;
    emit('onScreenCaptureStarted', CAPTURED.screen, true);
  };
  const endPicker = ({ outcome, startMs = 0 }: Pick) => {
    // A refusal emits the error first and then, like a cancelled picker, the cancellation.
    if (outcome === 'refused by the system') emit('onError', ENGINE_ERRORS.screenCannotStart, 'Refused');
    if (outcome !== 'screen') return cancel();
    isPicking = false;
    onPicked();
    starting = setTimeout(begin, startMs);
  };
  const startScreenCapture = () => {
    // A new start replaces a pending one, for which no cancellation is emitted.
    clearTimeout(starting);
    const picked = pick();
    isPicking = true;
    // With the default pick, the picker ends after 500 ms, and the capture begins on a further
    // timer of 0 ms.
    starting = setTimeout(() => endPicker(picked), picked.ms);
  };
  const stopScreenCapture = () => {
    clearTimeout(starting);
    // The timer lets this call return before the page hears of the cancellation.
    if (starting) setTimeout(cancel);
    // Has to be checked before the reset below. A capture that never began emits no stop.
    if (sent.screen) setTimeout(() => emit('onScreenCaptureStopped', CAPTURE_STOPPED.byClient), 100);
    sent.screen = false;
  };
  const camera = { deviceId: 'camera', deviceName: 'Camera' };
  const microphone = { deviceId: 'microphone', deviceName: 'Microphone' };
  Object.assign(known, {
    getCameraDevicesList: () => [camera],
    getCurrentCameraDevice: () => camera,
    getMicDevicesList: () => [microphone],
    getCurrentMicDevice: () => microphone,
    getScreenCaptureSources: () => [SCREEN],
    startScreenCapture,
    stopScreenCapture,
    startSystemAudioLoopback: () => (sent.computerSound = true),
    stopSystemAudioLoopback: () => (sent.computerSound = false),
    startLocalPreview: () => (sent.camera = true),
    stopLocalPreview: () => (sent.camera = false),
    startLocalAudio: () => (sent.microphone = true),
    stopLocalAudio: () => (sent.microphone = false),
    setAudioCaptureVolume: (volume: number) => (sent.volume = volume),
  });
  // A name that isn't listed gives a function returning undefined, so the page can call the
  // engine's other methods without entries here.
  const engine = new Proxy(known, { get: (_known, name: string) => known[name] ?? (() => undefined) });
  const platform: AvPlatform = { prepare: async () => {}, createEngine: () => engine as never };
  return { platform, on: known.on as AvEngine['on'], emit, sent, isPicking: () => isPicking };
}
