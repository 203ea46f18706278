import { until } from '@vueuse/core';
import { onScopeDispose, watch } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  LISTED_TOOLS_MESSAGES,
  TOOL_MESSAGES,
  ToolKindConstants as Tools,
  ToolStates,
} from '@classroom/constants';
import { usePersonalInfoModule, useRootStore, useScreenShareModule, useToolsModule } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { askSpread } from '../../ask-spread';
import { useClassroom } from '../../page';
import { ownPartOf } from '../../sharing/own-part';
import { hearOfColleague, hearOfSharing, toMultiShare } from '../../sharing/stored-share';
import type { StoredTool } from '../../services/tool-service';
import { toolRestorer } from './restore-tool';
import { useAnswerRestore } from './use-answer-restore';
import { useEntryQuestion } from '../../use-entry-question';
import { useMissedRaceEnd } from './use-missed-race-end';
import { useSignInRestore } from './use-sign-in-restore';
import { useToolMessages } from './use-tool-messages';

/** A share that began just before this client came has reached the server by then, also when a request was lost. */
const LATE_SHARE_MS = 15_000;

const randomSelectIn = (list?: readonly StoredTool[]) =>
  list?.find(({ tools_type: kind, state }) => kind === Tools.RANDOM_SELECT && state !== ToolStates.CLOSED);

/**
 * Restores the interaction tools after an entry or a break, as the others see them. `onSharing`: it is known
 * whether several screens are shared.
 */
export function useToolRestore({ onSharing }: { onSharing(): void }) {
  const { services } = useClassroom();
  const { ToolService, quorvoTim } = services;
  const tools = useToolsModule();
  const self = usePersonalInfoModule();
  const root = useRootStore();
  const ownPart = ownPartOf(services);
  useToolMessages();
  const { _getAnswer: restoreAnswer } = useAnswerRestore();
  const { restoreTool, clearTools } = toolRestorer(services);
  useMissedRaceEnd(restoreTool);

  const restoreOpenTools = useEntryQuestion({
    ask: () => ToolService.getToolState(),
    changedBy: LISTED_TOOLS_MESSAGES,
    show({ list }, isReturn) {
      if (isReturn) clearTools(list);
      list.forEach(restoreTool);
    },
  });

  useEntryQuestion({
    ask: () => ToolService.getToolState(),
    changedBy: TOOL_MESSAGES[Tools.RANDOM_SELECT].kinds,
    isContestable: true,
    show({ list }) {
      const randomSelect = randomSelectIn(list);
      if (!randomSelect) tools.initRandomSelect();
      else if (self.selfIsStaff || root.inClass) restoreTool(randomSelect);
    },
  });

  const restoreSharing = useEntryQuestion({
    ask: () => ToolService.getMultiScreenShareDetail(),
    changedBy: [Kinds.SCREEN_SHARE_MSG],
    show(answer, isReturn) {
      const share = useScreenShareModule();
      const isOwn = share.getIsMultiShare && share.getControllerId === self.getSelfUserId;
      const stored = toMultiShare(answer);
      if (isOwn && (ownPart.isFollowed || !isReturn)) {
        // Until the own record has arrived the server's is older.
        if (ownPart.isSaved) hearOfColleague(services, stored);
        return;
      }
      // The user's agreement from before the break may belong to another share.
      if (isReturn) share.commit('setFirstConfirm', null);
      // An own share that has ended at the server ends below, for everybody who still follows it.
      const hasEnded = isOwn && !stored.isMultiShare;
      if (isReturn && share.getIsMultiShare && !hasEnded) hearOfSharing(services, stored);
      share.initScreenSharing(stored);
      onSharing();
    },
  });

  const restoreSignIn = useSignInRestore();

  let lateShare: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(lateShare));

  function restoreClassTools(isReturn = false): void {
    for (const restore of [restoreAnswer, restoreOpenTools, restoreSharing]) void restore(isReturn);
    clearTimeout(lateShare);
    const look = () => {
      const { getIsMultiShare: isRunning, getControllerId: leaderId } = useScreenShareModule();
      if (root.inClass && (!isRunning || leaderId === self.getSelfUserId)) void restoreSharing();
    };
    lateShare = setTimeout(look, LATE_SHARE_MS + askSpread());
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
    /** A share goes on undisturbed, and a race, too: who comes back into one can't answer any more. */
    restoreTools(): void {
      void restoreSignIn(true);
      if (!self.selfIsStaff && !root.inClass) return;
      void restoreAnswer(true);
      const isRacing = () => tools.responder.isStart && !tools.responder.isEnd;
      void until(isRacing)
        .toBe(false)
        .then(() => restoreOpenTools(true));
    },
  };
}
