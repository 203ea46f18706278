import type { AvEngineEvents, AvPlatform, ScreenSource } from '@platform/av-engine';
import { CAPTURE_STOPPED, CAPTURED } from '@platform/av-engine/constants';

const PICTURE = { buffer: new Uint8ClampedArray(), width: 0, height: 0, length: 0 };
const SCREEN: ScreenSource = {
  ...{ sourceId: 'screen', sourceName: 'Screen', type: 1, isMinimizeWindow: false },
  ...{ thumbBGRA: PICTURE, iconBGRA: PICTURE },
};

/** An engine that enters every room and shows nothing. `onPresence` hears whether it is in one. */
export function createSilentEngine(onPresence: (isInside: boolean) => void = () => {}) {
  const handlers = new Map<string, ((...values: never[]) => void)[]>();
  const emit = <Event extends keyof AvEngineEvents>(event: Event, ...values: AvEngineEvents[Event]) =>
    handlers.get(event)?.forEach((handler) => handler(...(values as never[])));
  const move = (isInside: boolean) => {
    onPresence(isInside);
    if (isInside) emit('onEnterRoom', 100);
    else emit('onExitRoom', 0);
  };
  const known: Record<string, unknown> = {
    on: (event: string, handler: () => void) =>
      handlers.set(event, [...(handlers.get(event) ?? []), handler]),
    enterRoom: () => setTimeout(() => move(true), 100),
    exitRoom: () => setTimeout(() => move(false), 100),
  };
  let isSharing = false;
  const share = (isOn: boolean) => () => {
    if (isSharing === isOn) return;
    isSharing = isOn;
    if (isOn) setTimeout(() => emit('onScreenCaptureStarted', CAPTURED.screen), 500);
    else setTimeout(() => emit('onScreenCaptureStopped', CAPTURE_STOPPED.byClient), 100);
  };
  Object.assign(known, {
    getCurrentMicDevice: () => ({ deviceId: 'microphone', deviceName: 'Microphone' }),
    getScreenCaptureSources: () => [SCREEN],
    startScreenCapture: share(true),
    stopScreenCapture: share(false),
  });
  const engine = new Proxy(known, { get: (_known, name: string) => known[name] ?? (() => undefined) });
  const platform: AvPlatform = { prepare: async () => {}, createEngine: () => engine as never };
  return { platform, emit };
}
