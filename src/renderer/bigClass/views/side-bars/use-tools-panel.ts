/*
 * Lists the tools of a class for the panel and opens the one that is pressed. switchTool finds the
 * tool by its index, brings an open one to the front, and otherwise runs its open() while holding
 * it in `opening`. Responder, random selection and rank list first need a token from
 * checkToolAuth; the first two are then registered with the server before the store changes. An
 * error thrown on the way ends up as a toast in switchTool.
 */
import { computed } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  RANDOM_SELECT_SECONDS,
  RESPONDER_SECONDS,
  ToolKindConstants as Tools,
  type ToolKind,
} from '@classroom/constants';
import {
  useAnswerMachineModule,
  useOperateAuthModule,
  useRootStore,
  useScreenShareMemberModule,
  useScreenShareModule,
  useToolsModule,
} from '@classroom/store';
import { carryOut, failureText, untilAccepted } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import type { IconName } from '@foundation/icons';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { tellRandomSelect } from '../../services/messages/tell-random-select';
import { awaitTool, chooseOpenTool, type ToolName } from '../../tool-window/chosen-tool';
import { useToolClose } from '../../tool-window/tool-closing';

interface PanelTool {
  /** The tool's window; the choice of students to share stands apart. */
  window?: ToolName;
  name: TextKey;
  icon: IconName;
  /**
   * A function, so that the computed list reads the store afresh and follows its changes.
   */
  isOpen: () => boolean;
  /**
   * May be asynchronous: switchTool awaits it and keeps the tool blocked until it settles.
   */
  open: () => void | Promise<void>;
}

/** The tools of a class and how each is opened. */
export function useToolsPanel() {
  const { services } = useClassroom();
  const { checkToolAuth } = useToolClose();
  const { ToolService, quorvoMsg, sensorsLogService, user } = services;
  const tools = useToolsModule();
  const answers = useAnswerMachineModule();
  const ownId = () => user.getUserInfo('user_id').user_id ?? '';

  /** Should the answer be lost, the server is asked whether the tool has come about. */
  function addTool(kind: ToolKind, seconds: number, token: string): Promise<{ unique_key: string }> {
    return carryOut(
      () => ToolService.addTool(kind, seconds, token),
      async () => {
        const { list } = await untilAccepted(() => ToolService.getToolState());
        // Both kind and user must match, or a colleague's tool of the same kind would pass for the
        // one just requested.
        return list.find((tool) => tool.tools_type === kind && tool.operate_user_id === ownId());
      },
    );
  }

  async function openResponder(): Promise<void> {
    const token = await checkToolAuth(Tools.RESPONDER);
    // Without a token nothing has been changed yet, so there is nothing to undo.
    if (!token) return;
    const { unique_key: value } = await addTool(Tools.RESPONDER, RESPONDER_SECONDS, token);
    // A colleague's race may have begun meanwhile.
    if (!tools.getResponder.isStart) tools.initResponder({ restart: true });
    // Set after the possible restart, so the key of this request is what the store ends up with.
    tools.commit('setToolUniqueKey', { key: Tools.RESPONDER, value });
    sensorsLogService.sentLog('ADM01004_responder');
  }

  async function openRandomSelect(): Promise<void> {
    // Checked before the token is requested: with no student online, the server is not troubled at
    // all.
    if (useOperateAuthModule().getAllStudentOnLineIdList.length === 0) {
      toast.info(t('c_noStudentforSelectMsg'));
      return;
    }
    const token = await checkToolAuth(Tools.RANDOM_SELECT);
    if (!token) return;
    const { unique_key: key } = await addTool(Tools.RANDOM_SELECT, RANDOM_SELECT_SECONDS, token);
    tools.commit('setToolUsedKey', { key: Tools.RANDOM_SELECT, value: ownId() });
    tools.commit('setRandomSelectAttr', { key: 'id', value: key });
    tools.commit('setRandomSelectAttr', { key: 'isOpen', value: true });
    // Comes after addTool because the message carries the key the server gave.
    tellRandomSelect(services, { key, token, user: ownId() });
    sensorsLogService.sentLog('ADM01004_random_choose');
  }

  async function openRankList(): Promise<void> {
    const token = await checkToolAuth(Tools.RANK_LIST);
    if (!token) return;
    // The rank list is not registered through addTool; the message with the token is what
    // announces it.
    quorvoMsg.sentCustomMsg({ type: Kinds.RANK_LIST_MSG, data: { action: 'open', token, user: ownId() } });
    tools.commit('setToolUsedKey', { key: Tools.RANK_LIST, value: ownId() });
    sensorsLogService.sentLog('ADM01004_ranking_list');
  }

  // The order counts: switchTool takes an index into this array, and the computed list below keeps
  // the same order.
  const list: PanelTool[] = [
    {
      name: 'c_question',
      window: 'answerMachine',
      icon: 'choice',
      isOpen: () => answers.getIsShowAnswerMachine,
      open() {
        // The type is reset to 0 before the answer machine is shown, whatever it was the last
        // time.
        answers.commit('setAnswerMachineType', 0);
        answers.showAnswerMachine();
      },
    },
    {
      name: 'c_timer',
      window: 'countdown',
      icon: 'time',
      isOpen: () => tools.getShowCountdown,
      open: () => tools.commit('setCountdownShow', true),
    },
    {
      name: 'c_responder',
      window: 'responder',
      icon: 'responder',
      isOpen: () => tools.getResponder.isOpen,
      open: openResponder,
    },
    {
      name: 'c_attendance',
      window: 'attendance',
      icon: 'signin-launch',
      isOpen: () => tools.getAttendanceState.isOpen,
      open: () => tools.commit('setAttendanceState', { isOpen: true }),
    },
    {
      name: 'c_randomSelector',
      window: 'randomSelect',
      icon: 'random-select',
      isOpen: () => tools.getRandomSelect.isOpen,
      open: openRandomSelect,
    },
    {
      name: 'c_awardList',
      window: 'rankList',
      icon: 'rank',
      isOpen: () => tools.getShowRankList,
      open: openRankList,
    },
    {
      name: 'c_multiWayScreenSharing',
      icon: 'multi-sharing',
      // Never reported as open, so a press always reaches open(), which decides by itself what to
      // show.
      isOpen: () => false,
      open() {
        const members = useScreenShareMemberModule();
        // Three cases in this order: no class gives an error, a running share gets its panel back,
        // and otherwise the members are set up anew.
        if (!useRootStore().inClass) toast.error(t('c_befroeClassMultiShareTip'));
        // An emptied list would end the share that runs.
        else if (useScreenShareModule().getIsMultiShare) members.commit('setPanelState', true);
        else members.commit('initScreenShareMembers');
      },
    },
  ];

  // Covers the gap between a press and isOpen turning true, for example while the token or the
  // server's answer is awaited.
  const opening = new Set<PanelTool>();

  /** A tool that is open, or about to, is not opened twice: it comes to the front. */
  async function switchTool(index: number): Promise<void> {
    const tool = list[index];
    // An index outside the list gives undefined and is ignored.
    if (!tool || opening.has(tool)) return;
    if (tool.isOpen()) {
      if (tool.window) chooseOpenTool(tool.window);
      return;
    }
    // Entered before the first await, so a second press in the meantime finds it.
    opening.add(tool);
    if (tool.window) awaitTool(tool.window);
    try {
      await tool.open();
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      // Runs after a failure as well; otherwise a refused tool could not be tried again.
      opening.delete(tool);
    }
  }

  return {
    tools: computed(() => list.map(({ name, icon, isOpen }) => ({ name: t(name), icon, isOpen: isOpen() }))),
    switchTool,
  };
}
