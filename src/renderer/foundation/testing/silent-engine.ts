import type { AvEngineEvents, AvPlatform } from '@platform/av-engine';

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
  const engine = new Proxy(known, { get: (_known, name: string) => known[name] ?? (() => undefined) });
  const platform: AvPlatform = { prepare: async () => {}, createEngine: () => engine as never };
  return { platform, emit };
}
