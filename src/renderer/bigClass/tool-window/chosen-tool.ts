import { onScopeDispose } from 'vue';
import { TinyEventEmitter } from '@foundation/utilities/emitter';

export type ToolName =
  'countdown' | 'randomSelect' | 'responder' | 'attendance' | 'answerMachine' | 'rankList';

const choices = new TinyEventEmitter<{ chosen: [name: ToolName] }>();
/** Chosen by the user, and not in the page yet: its code may still have to come. */
let awaited: ToolName | undefined;

/** The user chooses a tool that is open already, perhaps behind another one. */
export const chooseOpenTool = (name: ToolName): void => void choices.emit('chosen', name);

/** The user has opened this tool himself. */
export const awaitTool = (name: ToolName | undefined): void => void (awaited = name);

/** Whether the user has opened it; each opening counts once. */
export function isAwaited(name: ToolName): boolean {
  if (awaited !== name) return false;
  awaited = undefined;
  return true;
}

export function useChosenTool(name: ToolName, show: () => void): void {
  onScopeDispose(choices.on('chosen', (chosen) => chosen === name && show()));
}
