import { onScopeDispose } from 'vue';
import { steadyNow } from '@common/steady-time';
import type { ToolLayer } from '@foundation/ui/layers';
import { TinyEventEmitter } from '@foundation/utilities/emitter';

export type ToolName = ToolLayer;

const choices = new TinyEventEmitter<{ chosen: [name: ToolName] }>();
/** The server is asked first, and the tool's code may still have to come. */
const LONGEST_OPENING_MS = 10_000;
/** Chosen by the user, and not in the page yet. */
let awaited: { name: ToolName; until: number } | undefined;

/** The user chooses a tool that is open already, perhaps behind another one. */
export const chooseOpenTool = (name: ToolName): void => void choices.emit('chosen', name);

/** The user opens this tool himself. */
export const awaitTool = (name: ToolName): void =>
  void (awaited = { name, until: steadyNow() + LONGEST_OPENING_MS });

/** Whether the user has just opened it; each opening counts once. */
export function isAwaited(name: ToolName): boolean {
  if (awaited?.name !== name) return false;
  const { until } = awaited;
  awaited = undefined;
  return steadyNow() < until;
}

export function useChosenTool(name: ToolName, show: () => void): void {
  onScopeDispose(choices.on('chosen', (chosen) => chosen === name && show()));
}
