import { SystemInfo } from '@foundation/settings';

/** Context of an error report: the computer's load and the content of the stores. */
export function describeRoom(stores: Record<string, object>): Record<string, unknown> {
  const { release, pageCpu, freeMem, totalMem } = SystemInfo.getFigures();
  const held = Object.entries(stores).flatMap(([store, state]) =>
    Object.entries(state).map(([name, value]) => [`${store}.${name}`, value] as const),
  );
  return { ...Object.fromEntries(held), release, pageCpu, freeMem, totalMem };
}
