import { watch } from 'vue';
import {
  RESPONDER_SECONDS,
  TOOL_MESSAGES,
  ToolKindConstants as Tools,
  ToolStates,
} from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { askSpread } from '../../ask-spread';
import { useClassroom } from '../../page';
import type { StoredTool } from '../../services/tool-service';
import { useEntryQuestion } from '../../use-entry-question';

const { IN_USE } = ToolStates;
/** By then everybody has heard the result. */
const RESULT_MS = (RESPONDER_SECONDS + 10) * 1000;

/** When no result comes, the server tells whether a race is over: its end may have been told to nobody. */
export function useMissedRaceEnd(restoreTool: (tool: StoredTool) => void): void {
  const { ToolService } = useClassroom().services;
  const tools = useToolsModule();

  const askForRace = useEntryQuestion({
    ask: () => ToolService.getToolState(),
    changedBy: TOOL_MESSAGES[Tools.RESPONDER].kinds,
    show({ list }) {
      const race = list.find(({ tools_type: kind }) => kind === Tools.RESPONDER);
      if (race?.state === IN_USE) return;
      tools.initResponder();
      if (race) restoreTool(race);
    },
  });

  watch(
    () => tools.responder.isStart && !tools.responder.isEnd,
    (isWaiting, _before, onCleanup) => {
      if (!isWaiting) return;
      const timer = setInterval(() => void askForRace(), RESULT_MS + askSpread());
      onCleanup(() => clearInterval(timer));
    },
  );
}
