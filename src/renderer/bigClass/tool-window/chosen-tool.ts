import { onScopeDispose } from 'vue';
import { TinyEventEmitter } from '@foundation/utilities/emitter';

export type ToolName =
  'countdown' | 'randomSelect' | 'responder' | 'attendance' | 'answerMachine' | 'rankList';

const choices = new TinyEventEmitter<{ chosen: [name: ToolName] }>();

/** The user chooses a tool that is open already, perhaps behind another one. */
export const chooseOpenTool = (name: ToolName): void => void choices.emit('chosen', name);

export function useChosenTool(name: ToolName, show: () => void): void {
  onScopeDispose(choices.on('chosen', (chosen) => chosen === name && show()));
}
