import { watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools, type ToolKind } from '@classroom/constants';
import { usePersonalInfoModule, useRootStore, useToolsModule } from '@classroom/store';
import { ownTexts } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { beginTool } from '../../interaction/begin-tool';
import { useToolClose } from '../../tool-window/tool-closing';
import { useStoredRankList } from '../../interaction/rewards/use-stored-rank-list';

const randomSelectFailure = ownTexts({
  open: { zh: '打开随机选人工具失败', en: 'Random select could not be opened' },
  close: { zh: '关闭随机选人工具失败', en: 'Random select could not be closed' },
  start: { zh: '开始随机选人失败', en: 'Random select could not be started' },
});

/** Messages of the interaction tools, others' and own ones, go into the store; the tools show it. */
export function useToolMessages(): void {
  const { services, ipc } = useClassroom();
  const { quorvoMsg } = services;
  const { sendCloseToolMessage } = useToolClose();
  const storeRankList = useStoredRankList();
  const tools = useToolsModule();
  const self = usePersonalInfoModule();
  const root = useRootStore();

  /** Students have tools only in class. */
  const isReady = () => self.selfIsStaff || root.inClass;
  const setKey = (key: ToolKind, value = '') => tools.commit('setToolUniqueKey', { key, value });
  const setOpener = (key: ToolKind, value = '') => tools.commit('setToolUsedKey', { key, value });

  function openRandomSelect(id = ''): void {
    tools.commit('setRandomSelectAttr', { key: 'id', value: id });
    tools.commit('setRandomSelectAttr', { key: 'isOpen', value: true });
  }

  /** Each student counts once in a race: it ends early when as many as are there have answered. */
  const answered = new Set<string>();
  watch(
    () => tools.responder.isStart,
    () => answered.clear(),
    { flush: 'sync' },
  );

  /** Told late: a colleague's race runs already. */
  function isOfEarlierRace(key?: string): boolean {
    const { isStart, isEnd } = tools.responder;
    return Boolean(key) && isStart && !isEnd && key !== tools.getToolUniquekey(Tools.RESPONDER);
  }

  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.SHOW_RESPONDER_MSG}`, ({ data }) => {
      if (!isReady()) return;
      if (data.action === 'open') tools.commit('updateResponder', { isOpen: true });
      else if (data.action === 'start') {
        // A client that has missed the end of the last race begins anew as well.
        tools.initResponder({ restart: true });
        tools.commit('updateResponder', { isStart: true });
        setKey(Tools.RESPONDER, data.key);
        setOpener(Tools.RESPONDER, data.userId);
      } else if (data.action === 'end') {
        // The race was closed at the same moment: the next one would begin with this result.
        if (!tools.responder.isOpen) return;
        const { userId: resultUserId, userName: resultUserName } = data;
        tools.commit('updateResponder', { isEnd: true, resultUserId, resultUserName });
      } else if (!isOfEarlierRace(data.key)) tools.initResponder();
    }),
    quorvoMsg.on(`getCustomMsg-${Kinds.STUDENT_RESPONDER_MSG}`, ({ userId }) => {
      if (answered.has(userId)) return;
      answered.add(userId);
      tools.commit('updateResponder', { responsedCount: tools.responder.responsedCount + 1 });
    }),

    quorvoMsg.on(`getCustomMsg-${Kinds.RANDOM_SELECT_MSG}`, ({ data }) => {
      if (!isReady()) return;
      if (data.action === 'start') tools.startRandomSelect(data);
      else if (data.action === 'close') tools.initRandomSelect();
      else {
        openRandomSelect(data.key);
        setOpener(Tools.RANDOM_SELECT, data.user);
      }
    }),
    // Here it has been open or closed since the server has it so, and may be otherwise by now.
    quorvoMsg.on(`sendCustomSuccess-${Kinds.RANDOM_SELECT_MSG}`, ({ data }) => {
      if (data.action !== 'close') return;
      sendCloseToolMessage(Tools.RANDOM_SELECT);
    }),
    quorvoMsg.on(`sendCustomFail-${Kinds.RANDOM_SELECT_MSG}`, ({ data }) =>
      toast.error(randomSelectFailure(data.action)),
    ),

    quorvoMsg.on(`getCustomMsg-${Kinds.RANK_LIST_MSG}`, ({ data }) => {
      tools.commit('setRankListShow', data.action === 'open');
      if (data.action === 'open') setOpener(Tools.RANK_LIST, data.user);
    }),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.RANK_LIST_MSG}`, (message) => {
      const { action } = message.data;
      tools.commit('setRankListShow', action === 'open');
      if (action === 'close') sendCloseToolMessage(Tools.RANK_LIST);
      storeRankList(message);
    }),
    quorvoMsg.on(`sendCustomFail-${Kinds.RANK_LIST_MSG}`, ({ data }) =>
      ipc.consoleLog(`The rank list could not be told: ${data.action}`, 'warn'),
    ),

    quorvoMsg.on(`getCustomMsg-${Kinds.ATTENDANCE_MSG}`, ({ data, userId }) => {
      if (data.action === 'end') {
        tools.commit('setAttendanceState', { isStart: false, isEnd: true, isAutoEnd: data.autoEnd ?? false });
        return;
      }
      // Said again for those who have missed it: here it runs, or is over.
      if (data.key && data.key === tools.getToolUniquekey(Tools.ATTENDANCE)) return;
      const duration = (data.duration ?? 0) * 1000;
      const apply = () => {
        tools.commit('setAttendanceState', {
          isOpen: true,
          isStart: true,
          isEnd: false,
          isAutoEnd: false,
          signInCount: 0,
          duration,
          leftTime: duration,
          createUserId: data.userId,
        });
        setKey(Tools.ATTENDANCE, data.key);
      };
      beginTool(Tools.ATTENDANCE, userId, tools.attendance.isStart, { apply });
    }),
  );
}
