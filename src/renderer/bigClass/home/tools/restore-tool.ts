/*
 * Brings the rank list, the responder and the random choice back to the state that the server has
 * stored. `restoreTool` notes who opened a tool and hands its record to the restorer of its kind;
 * `clearTools` goes before it after a break and resets what may be left over. Both work through
 * one table with an entry for each listed kind, undefined where nothing is to be done here. A
 * random choice is prepared at once but opened later, so it is checked again by its id.
 */
import {
  ImCustomMsgKinds as Kinds,
  isListedTool,
  ToolKindConstants as Tools,
  ToolStates,
  type ListedTool,
} from '@classroom/constants';
import { usePersonalInfoModule, useToolsModule } from '@classroom/store';
import { tellRandomSelect } from '../../services/messages/tell-random-select';
import type { ServicesRoot } from '../../services/services-root';
import type { StoredTool } from '../../services/tool-service';
import { speaksFor } from './speaks-for';

/** Delay before a restored random choice is animated, so that the room is loaded first. */
const RANDOM_SELECT_DELAY_MS = 2000;

interface ToolRestorer {
  restore(tool: StoredTool): void;
  /** After a break, before it is restored if the server still has it. */
  clear(isStored: boolean): void;
}

/** Opens a tool as the server keeps it. Questions, timers and sign-ins have records of their own. */
export function toolRestorer(services: ServicesRoot) {
  const tools = useToolsModule();
  const self = usePersonalInfoModule();

  const restorers: Record<ListedTool, ToolRestorer | undefined> = {
    [Tools.RANK_LIST]: {
      restore: restoreRankList,
      clear: () => tools.commit('setRankListShow', false),
    },
    [Tools.RESPONDER]: { restore: restoreResponder, clear: () => tools.initResponder() },
    [Tools.RANDOM_SELECT]: {
      restore: restoreRandomSelect,
      // One that stays open isn't drawn again.
      clear: (isStored) => void (isStored || tools.initRandomSelect()),
    },
    // The board shows these.
    [Tools.COURSEWARE]: undefined,
    [Tools.AUDIO]: undefined,
    [Tools.VIDEO]: undefined,
  };

  function restoreTool(tool: StoredTool): void {
    const { tools_type: kind, operate_user_id: opener } = tool;
    if (!isListedTool(kind)) return;
    // Noted for any listed kind, even a closed tool or one that has no restorer.
    tools.commit('setToolUsedKey', { key: kind, value: opener });
    restorers[kind]?.restore(tool);
  }

  /** What has been closed during a break isn't among these. */
  function clearTools(stored: readonly StoredTool[]): void {
    // Closed records give an empty array and vanish in the flattening, so only the kinds of tools
    // still in use are left.
    const kinds = new Set<number>(
      stored.flatMap((tool) => (tool.state === ToolStates.CLOSED ? [] : tool.tools_type)),
    );
    // `Object.entries` gives the keys as strings, and a set of numbers would never find “3”: hence
    // `Number`.
    for (const [kind, restorer] of Object.entries(restorers)) restorer?.clear(kinds.has(Number(kind)));
  }

  function restoreRankList({ state, unique_key: value }: StoredTool): void {
    if (state === ToolStates.CLOSED) return;
    tools.commit('setRankListShow', true);
    tools.commit('setToolUniqueKey', { key: Tools.RANK_LIST, value });
  }

  function restoreResponder({ state, extra_data: extra, unique_key: value }: StoredTool): void {
    const { lesson_user_id: userId = '', username: userName = '' } = extra;
    tools.commit('setToolUniqueKey', { key: Tools.RESPONDER, value });
    // Open but not started, the responder is shown to staff only; a student just keeps its key
    // until it is in use.
    if (state === ToolStates.OPEN && self.selfIsStaff) tools.commit('updateResponder', { isOpen: true });
    else if (state === ToolStates.IN_USE) {
      tools.commit('updateResponder', {
        isOpen: true,
        isStart: true,
        isUsing: true,
        responsedCount: extra.responded_count ?? 0,
        canResponseCount: extra.should_respond_count ?? 0,
        leftTime: extra.left_time ?? 0,
      });
    } else if (state === ToolStates.ENDED) {
      tools.commit('updateResponder', {
        isOpen: true,
        isEnd: true,
        resultUserId: userId,
        resultUserName: userName,
      });
      if (!self.selfIsStaff) return;
      // Staff also send the result to the room again, while a student only shows it to himself.
      services.quorvoMsg.sentCustomMsg({
        type: Kinds.SHOW_RESPONDER_MSG,
        data: { action: 'end', userId, userName },
      });
    }
  }

  function restoreRandomSelect(tool: StoredTool): void {
    const { state, extra_data: extra, unique_key: id, operate_user_id: user } = tool;
    if (state === ToolStates.CLOSED) return;
    const { rand_list: list = [], rand_res: result } = extra;
    const { isOpen, id: openId, result: shown } = tools.randomSelect;
    // The same choice with the same result is left alone. If it is open without a result and the
    // server has one by now, the empty string differs from the user's id and the restoring goes
    // on.
    if (isOpen && openId === id && shown === (result?.userId ?? '')) return;
    const isUsing = state > 1;
    // A draw needs both the candidates and a result. With a state of 2 but an empty list, the tool
    // is marked as in use and nothing is started.
    const draw = list.length > 0 && result ? { currentUserList: list.map(({ userId }) => userId) } : null;
    // The spread carries over the present `isOpen`; it is set to true only in the timer below,
    // when the rest is in place.
    tools.commit('setRandomSelect', {
      ...tools.randomSelect,
      id,
      isUsing,
      ...(isUsing && draw && result ? { ...draw, isStart: true, result: result.userId } : {}),
    });
    setTimeout(() => {
      // Somebody may have closed it meanwhile.
      if (tools.randomSelect.id !== id) return;
      tools.commit('setRandomSelectAttr', { key: 'isOpen', value: true });
      if (speaksFor(user)) tellRandomSelect(services, { key: id, user });
    }, RANDOM_SELECT_DELAY_MS);
  }

  return { restoreTool, clearTools };
}
