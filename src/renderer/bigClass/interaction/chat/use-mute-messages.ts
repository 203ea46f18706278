import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  findMember,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useStudentModule,
  useUsersModule,
} from '@classroom/store';
import type { Flag } from '@common/records';
import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import type { CustomMessage } from '../../services/messages/records';
import { tellDiscussion } from './chat-window';
import { chatText } from './texts';

/** Who may write: one member, or everybody but the teaching side. */
export function useMuteMessages() {
  const { quorvoMsg, courseManage } = useClassroom().services;
  const chat = useStudentModule();
  const classGlobal = useClassGlobalModule();
  const members = useOperateAuthModule();
  const self = usePersonalInfoModule();
  /** Messages that only take back what the server refused. */
  const withdrawals = new Set<string>();

  function muteOne(userId: string, flag: Flag): void {
    const userName = findMember(useUsersModule().users, userId)?.user_name || chatText('student');
    members.syncStateNewAction({ userId, stateType: 'is_forbid_words', flag });
    chat.commit('pushForbiddenMsgToList', { flag, type: Kinds.FORBIDDEN_WORD_MSG, userId, userName });
  }

  /** A refusal of the server is taken back everywhere: the server decides who may write. */
  async function store({
    id,
    data: { userId, flag },
  }: CustomMessage<typeof Kinds.FORBIDDEN_WORD_MSG>): Promise<void> {
    if (withdrawals.delete(id)) return;
    try {
      await courseManage.updateStudentForbidWordsState(userId, flag);
    } catch (refusal) {
      toast.error(failureText(refusal));
      const withdrawal = quorvoMsg.sentCustomMsg({
        type: Kinds.FORBIDDEN_WORD_MSG,
        data: { userId, stateType: 'is_forbid_words', flag: flag ? 0 : 1 },
      });
      if (withdrawal) withdrawals.add(withdrawal.id);
    }
  }

  function muteAll(isMuted: boolean, { userId, userName }: { userId: string; userName: string }): void {
    const flag = isMuted ? 1 : 0;
    classGlobal.commit('setGlobalForbidWords', isMuted);
    members.syncStateNewAction({ type: 'all', stateType: 'is_forbid_words', flag });
    chat.commit('pushForbiddenMsgToList', { flag, type: Kinds.FORBIDDEN_WORD_ALL_MSG, userId, userName });
  }

  async function changeForAll({ flag }: { flag: boolean }): Promise<void> {
    try {
      await courseManage.updateStudentForbidWordsState('', flag ? 1 : 0, 1);
    } catch {
      toast.error(chatText('muteFailed'));
      return;
    } finally {
      classGlobal.commit('setIsHttp', false);
    }
    classGlobal.commit('setGlobalForbidWords', flag);
    toast.success(chatText(flag ? 'mutedAll' : 'unmutedAll'));
    const { user_name: userName = '' } = self.getUserInfo;
    const userInfo = { userId: self.getSelfUserId, userName };
    quorvoMsg.sentCustomMsg({ type: Kinds.FORBIDDEN_WORD_ALL_MSG, data: { flag, userInfo } });
  }

  const tellFailure = () => toast.error(chatText('muteFailed'));
  const subscriptions = [
    quorvoMsg.on(`sendCustomFail-${Kinds.FORBIDDEN_WORD_MSG}`, tellFailure),
    quorvoMsg.on(`sendCustomFail-${Kinds.FORBIDDEN_WORD_ALL_MSG}`, tellFailure),
    quorvoMsg.on(`getCustomMsg-${Kinds.FORBIDDEN_WORD_MSG}`, ({ data }) =>
      muteOne(data.userId, data.flag ? 1 : 0),
    ),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.FORBIDDEN_WORD_MSG}`, (message) => {
      muteOne(message.data.userId, message.data.flag);
      void store(message);
    }),
    quorvoMsg.on(`getCustomMsg-${Kinds.FORBIDDEN_WORD_ALL_MSG}`, ({ data, userId, nick }) =>
      muteAll(Boolean(data.flag), { userId, userName: nick }),
    ),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.FORBIDDEN_WORD_ALL_MSG}`, ({ data }) => {
      muteAll(data.flag, data.userInfo);
      tellDiscussion('handleForbidAllMsgSuccess');
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((stop) => stop()));

  return { changeForAll };
}
