import { onScopeDispose, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { usePersonalInfoModule, useRootStore, useScreenShareModule, useToolsModule } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { useClassroom } from '../../page';
import { hearOfSharing, toMultiShare } from '../../sharing/stored-share';
import type { StoredTool } from '../../services/tool-service';
import { useAnswerRestore } from './use-answer-restore';
import { useEntryQuestion } from '../../use-entry-question';
import { useToolMessages } from './use-tool-messages';

/** A share that began just before this client came has reached the server by then, also when a request was lost. */
const LATE_SHARE_MS = 15_000;
/** Random, so that not all members ask at the same moment. */
const ASK_SPREAD_MS = 5000;
/** Delay before a restored random choice is animated, so that the room is loaded first. */
const RANDOM_SELECT_DELAY_MS = 2000;

/**
 * Whoever comes in later, or again, sees the interaction tools as the others see them. `onSharing`: it is known
 * whether several screens are shared.
 */
export function useToolRestore({ onSharing }: { onSharing(): void }) {
  const { services } = useClassroom();
  const { ToolService, quorvoMsg, quorvoTim } = services;
  const tools = useToolsModule();
  const self = usePersonalInfoModule();
  const root = useRootStore();
  useToolMessages();
  const { _getAnswer: restoreAnswer } = useAnswerRestore();

  function restoreTool(tool: StoredTool): void {
    const { tools_type: kind, operate_user_id: opener, unique_key: key } = tool;
    if (kind === Tools.ANSWER_MACHINE || kind === Tools.COUNTDOWN || kind === Tools.ATTENDANCE) return;
    tools.commit('setToolUsedKey', { key: kind, value: opener });
    if (kind === Tools.RANK_LIST && Number(tool.state) !== 0) {
      tools.commit('setRankListShow', true);
      tools.commit('setToolUniqueKey', { key: kind, value: key });
    } else if (kind === Tools.RESPONDER) restoreResponder(tool);
    else if (kind === Tools.RANDOM_SELECT) restoreRandomSelect(tool);
  }

  function restoreResponder({ state, extra_data: extra, unique_key: value }: StoredTool): void {
    const { lesson_user_id: userId = '', username: userName = '' } = extra;
    tools.commit('setToolUniqueKey', { key: Tools.RESPONDER, value });
    if (Number(state) === 1 && self.selfIsStaff) tools.commit('updateResponder', { isOpen: true });
    else if (Number(state) === 2) {
      tools.commit('updateResponder', {
        isOpen: true,
        isStart: true,
        isUsing: true,
        responsedCount: extra.responded_count ?? 0,
        canResponseCount: extra.should_respond_count ?? 0,
        leftTime: extra.left_time ?? 0,
      });
    } else if (Number(state) === 3) {
      tools.commit('updateResponder', {
        isOpen: true,
        isEnd: true,
        resultUserId: userId,
        resultUserName: userName,
      });
      if (!self.selfIsStaff) return;
      quorvoMsg.sentCustomMsg({ type: Kinds.SHOW_RESPONDER_MSG, data: { action: 'end', userId, userName } });
    }
  }

  function restoreRandomSelect({ state, extra_data: extra, unique_key: id }: StoredTool): void {
    if (Number(state) === 0) return;
    const { rand_list: list = [], rand_res: result } = extra;
    const isUsing = Number(state) > 1;
    const draw = list.length > 0 && result ? { currentUserList: list.map(({ userId }) => userId) } : null;
    tools.commit('setRandomSelect', {
      ...tools.randomSelect,
      id,
      isUsing,
      ...(isUsing && draw && result ? { ...draw, isStart: true, result: result.userId } : {}),
    });
    setTimeout(() => {
      // Somebody may have closed it meanwhile.
      if (tools.randomSelect.id === id) tools.commit('setRandomSelectAttr', { key: 'isOpen', value: true });
    }, RANDOM_SELECT_DELAY_MS);
  }

  const restoreOpenTools = useEntryQuestion({
    ask: () => ToolService.getToolState(),
    changedBy: [Kinds.SHOW_RESPONDER_MSG, Kinds.RANDOM_SELECT_MSG, Kinds.RANK_LIST_MSG],
    show({ list }, isReturn) {
      if (isReturn) {
        tools.commit('setRankListShow', false);
        tools.initResponder();
        tools.initRandomSelect();
      }
      list?.forEach(restoreTool);
    },
  });

  const restoreSharing = useEntryQuestion({
    ask: () => ToolService.getMultiScreenShareDetail(),
    changedBy: [Kinds.SCREEN_SHARE_MSG],
    show(answer, isReturn) {
      const share = useScreenShareModule();
      const stored = toMultiShare(answer);
      // What the user agreed to before the break may have been another share.
      if (isReturn) share.commit('setFirstConfirm', null);
      if (isReturn && share.getIsMultiShare) hearOfSharing(services, stored);
      share.initScreenSharing(stored);
      onSharing();
    },
  });

  const restoreSignIn = useEntryQuestion({
    ask: () => ToolService.getAttendanceInit(self.getSelfUserId),
    changedBy: [Kinds.ATTENDANCE_MSG],
    show(signIn, isReturn) {
      if (!signIn.exist) {
        const hasEnded = isReturn && tools.attendance.isStart;
        if (hasEnded) tools.commit('setAttendanceState', { isStart: false, isEnd: true });
        return;
      }
      tools.commit('setToolUniqueKey', { key: Tools.ATTENDANCE, value: signIn.unique_key ?? '' });
      tools.commit('setAttendanceState', {
        isOpen: true,
        isReenter: true,
        isStart: true,
        isEnd: false,
        isUsing: true,
        signInCount: signIn.signin_num,
        duration: (signIn.time?.continue_time ?? 0) * 1000,
        leftTime: (signIn.time?.remaining_time ?? 0) * 1000,
        createUserId: signIn.operate_user_id,
      });
    },
  });

  let lateShare: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(lateShare));

  function restoreClassTools(isReturn = false): void {
    for (const restore of [restoreAnswer, restoreOpenTools, restoreSharing]) void restore(isReturn);
    clearTimeout(lateShare);
    const look = () => root.inClass && !useScreenShareModule().getIsMultiShare && void restoreSharing();
    lateShare = setTimeout(look, LATE_SHARE_MS + Math.random() * ASK_SPREAD_MS);
  }
  watch(
    () => root.lessonState,
    (state) => {
      if (state === LessonStates.IN_CLASS && !self.selfIsStaff) restoreClassTools();
    },
  );

  // Messages that a short break has delayed name too much time left: the server knows the rest.
  onScopeDispose(
    quorvoTim.on('connection', (isConnected) => {
      if (!isConnected) return;
      void restoreSignIn();
      if (self.selfIsStaff || root.inClass) void restoreAnswer();
    }),
  );

  /**
   * Called once messages arrive: a tool that is opened between an earlier answer and the first message would be
   * missed. `isReturn`: after a break that was too long for missed messages to come later, what was closed
   * meanwhile closes.
   */
  function restoreAll(isReturn = false): void {
    void restoreSignIn(isReturn);
    if (self.selfIsStaff || root.inClass) restoreClassTools(isReturn);
  }

  return {
    restoreAll,
    /** A share goes on undisturbed. */
    restoreTools(): void {
      void restoreSignIn(true);
      if (!self.selfIsStaff && !root.inClass) return;
      void restoreAnswer(true);
      void restoreOpenTools(true);
    },
  };
}
