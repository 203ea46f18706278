import { SystemInfo } from '@foundation/settings';

/** What an error report tells beside the error: how busy the computer was, and what each store held. */
export function describeRoom(stores: Record<string, object>): Record<string, unknown> {
  const { release, pageCpu, freeMem, totalMem } = SystemInfo.getFigures();
  const held = Object.entries(stores).flatMap(([store, state]) =>
    Object.entries(state).map(([name, value]) => [`${store}.${name}`, value] as const),
  );
  return { ...Object.fromEntries(held), release, pageCpu, freeMem, totalMem };
}
