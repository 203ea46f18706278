/*
 * Takes mute orders from this client or the room and brings the member list, the chat and the
 * server in line with them. For one member the room comes first: once his message is reported as
 * sent, the mute is shown here and then stored at the server. For everybody the server comes
 * first, and the room is told only if no newer order has begun meanwhile. Own orders of both kinds
 * go through the agreement under 'is_forbid_words', by user id or EVERYBODY.
 */
import { onScopeDispose } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds, type ClassMessages } from '@classroom/constants';
import {
  findMember,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useStudentModule,
  useUsersModule,
} from '@classroom/store';
import type { Flag } from '@common/records';
import { carryOut, failureText, leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { agreementOf } from '../../orders/agreement';
import { EVERYBODY, wasLate } from '../../orders/order-messages';
import { tellSilence } from '../../tell-silence';
import { storeOrders } from '../../orders/stored-orders';
import { useClassroom } from '../../page';
import { tellRoom } from '../../services/messages/tell-room';
import { tellDiscussion } from './chat-window';
import { chatText } from './texts';

type MuteOrder = ClassMessages[typeof Kinds.FORBIDDEN_WORD_MSG];

/** Mutes one member, or everybody but teachers and assistants. */
export function useMuteMessages() {
  const { services } = useClassroom();
  const { quorvoMsg, courseManage } = services;
  const chat = useStudentModule();
  const classGlobal = useClassGlobalModule();
  const members = useOperateAuthModule();
  const self = usePersonalInfoModule();
  const agreement = agreementOf(services);

  function muteOne(userId: string, flag: Flag): void {
    const member = findMember(useUsersModule().users, userId);
    // Has to be worked out before the new flag is synced, as it compares the member's old state
    // with the order. Muting a muted member again gives no second notice; a member who isn't in
    // the list counts as news.
    const isNews = !member || Boolean(member.is_forbid_words) !== Boolean(flag);
    const userName = member?.user_name || t('student');
    members.syncStateNewAction({ userId, stateType: 'is_forbid_words', flag });
    if (!isNews) return;
    chat.commit('pushForbiddenMsgToList', { flag, type: Kinds.FORBIDDEN_WORD_MSG, userId, userName });
  }

  const store = storeOrders<MuteOrder>({
    memberOf: ({ userId }) => userId,
    save: ({ userId, flag }) => courseManage.updateStudentForbidWordsState(userId, flag),
    // A member who isn't in the list counts as not muted, so for him only an unmute order holds.
    holds: ({ userId, flag }) =>
      Boolean(findMember(useUsersModule().users, userId)?.is_forbid_words) === Boolean(flag),
    onStored() {},
    onRefused: (refusal) => toast.error(failureText(refusal)),
  });

  /** `by`: who is named in the chat; nobody when it is no news. */
  function muteAll(isMuted: boolean, by?: { userId: string; userName: string }): void {
    const flag = isMuted ? 1 : 0;
    classGlobal.commit('setGlobalForbidWords', isMuted);
    members.syncStateNewAction({ type: 'all', stateType: 'is_forbid_words', flag });
    if (by) chat.commit('pushForbiddenMsgToList', { flag, type: Kinds.FORBIDDEN_WORD_ALL_MSG, ...by });
  }

  async function changeForAll({ flag }: { flag: boolean }): Promise<void> {
    // Taken before the first await: a mute-all heard from the room, or the end of the scope, then
    // turns isLatest false while this order still waits.
    const isLatest = beginOrder();
    const store = () => courseManage.updateStudentForbidWordsState('', flag ? 1 : 0, 1);
    const { user_name: userName = '' } = self.getUserInfo;
    const data = { flag, userInfo: { userId: self.getSelfUserId, userName } };
    try {
      // Nobody has heard of it yet, so without an answer it can be said again, unless somebody ordered otherwise.
      await carryOut(store, async () => (isLatest() ? store() : undefined), tellSilence);
    } catch (error) {
      leaveTrace(error);
      toast.error(chatText('muteFailed'));
      // This press or an earlier one may have reached the server all the same.
      agreement.doubt('is_forbid_words', EVERYBODY);
      return;
    } finally {
      // Runs after the early return in the catch as well, so the flag is cleared on failure too.
      classGlobal.commit('setIsHttp', false);
    }
    // The room has heard another order since, and this client follows that one.
    if (!isLatest()) return;
    // Only the global flag changes here. The members' own flags and the notice in the chat follow
    // in muteAll, once the room message is reported as sent.
    classGlobal.commit('setGlobalForbidWords', flag);
    toast.success(chatText(flag ? 'mutedAll' : 'unmutedAll'));
    await tellRoom(services, { type: Kinds.FORBIDDEN_WORD_ALL_MSG, data }, { isWanted: isLatest });
  }

  const beginOrder = latestOnly();
  // The end of the scope counts as a newer order, so a success that comes in later tells neither
  // the user nor the room.
  onScopeDispose(beginOrder);
  endWithScope(
    quorvoMsg.on(
      `sendCustomFail-${Kinds.FORBIDDEN_WORD_MSG}`,
      () => void toast.error(chatText('muteFailed')),
    ),
    quorvoMsg.on(`getCustomMsg-${Kinds.FORBIDDEN_WORD_MSG}`, ({ data }) =>
      muteOne(data.userId, data.flag ? 1 : 0),
    ),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.FORBIDDEN_WORD_MSG}`, (message) => {
      if (agreement.isCorrection(message.id)) return;
      const { data } = message;
      muteOne(data.userId, data.flag);
      void agreement.during('is_forbid_words', data.userId, () => store(data), wasLate(message.id));
    }),
    quorvoMsg.on(`getCustomMsg-${Kinds.FORBIDDEN_WORD_ALL_MSG}`, ({ data, userId, nick }) => {
      beginOrder();
      // Read before muteAll overwrites the global flag, else it would never be news.
      const isNews = classGlobal.globalForbidWords !== Boolean(data.flag);
      // A correction by this client comes without a sender.
      const by = userId ? { userId, userName: nick } : data.userInfo;
      muteAll(Boolean(data.flag), isNews ? by : undefined);
    }),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.FORBIDDEN_WORD_ALL_MSG}`, ({ data, id }) => {
      if (agreement.isCorrection(id)) return;
      // No check for news here: changeForAll has already set the global flag, so a comparison
      // would leave out the notice.
      muteAll(data.flag, data.userInfo);
      tellDiscussion('handleForbidAllMsgSuccess');
    }),
  );

  return {
    changeForAll: (order: { flag: boolean }) =>
      agreement.during('is_forbid_words', EVERYBODY, () => changeForAll(order)),
  };
}
