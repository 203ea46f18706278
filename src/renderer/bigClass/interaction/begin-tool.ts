import { steadyNow } from '@common/steady-time';
import type { ToolKind } from '@classroom/constants';
import { goesFirst } from '@classroom/store/members';

/** Within this time two members may begin the same tool without having heard of each other. */
const MOMENT_MS = 5000;

interface Begin {
  /** Shows the tool here. */
  apply: () => void;
  /** For the own begin: the server must hold this one, not the other's. */
  store?: () => void;
  /** For the own begin: the other's counts. */
  withdraw?: () => void;
}

const latest = new Map<ToolKind, Begin & { userId: string; at: number }>();

/**
 * Begins a tool for everybody, by the own hand or by a message. Of two begins of the same moment one counts,
 * the same at every client, in whatever order they arrive; the other one leaves nothing behind.
 * `isRunning`: a tool of this kind runs already.
 */
export function beginTool(kind: ToolKind, userId: string, isRunning: boolean, begin: Begin): void {
  const before = latest.get(kind);
  const isContested = isRunning && before && before.userId !== userId && steadyNow() - before.at < MOMENT_MS;
  if (isContested && goesFirst(before.userId, userId)) {
    begin.withdraw?.();
    before.store?.();
    return;
  }
  latest.set(kind, { ...begin, userId, at: steadyNow() });
  begin.apply();
  if (!isContested) return;
  before.withdraw?.();
  begin.store?.();
}
