import type { AvEngineEvents, AvPlatform } from '@platform/av-engine';

/** An engine that enters every room and shows nothing. */
export function createSilentEngine() {
  const handlers = new Map<string, ((...values: never[]) => void)[]>();
  const emit = <Event extends keyof AvEngineEvents>(event: Event, ...values: AvEngineEvents[Event]) =>
    handlers.get(event)?.forEach((handler) => handler(...(values as never[])));
  const known: Record<string, unknown> = {
    on: (event: string, handler: () => void) =>
      handlers.set(event, [...(handlers.get(event) ?? []), handler]),
    enterRoom: () => setTimeout(() => emit('onEnterRoom', 100), 100),
    exitRoom: () => setTimeout(() => emit('onExitRoom', 0), 100),
  };
  const engine = new Proxy(known, { get: (_known, name: string) => known[name] ?? (() => undefined) });
  const platform: AvPlatform = { prepare: async () => {}, createEngine: () => engine as never };
  return { platform, emit };
}
