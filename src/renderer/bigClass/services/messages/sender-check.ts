import { ImCustomMsgKinds as Kinds } from '@classroom/constants/im-messages';
import { useClassGlobalModule, useOperateAuthModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import type { MessageCheck } from './class-message-service';
import { checkedArrival, maySend, tellsNews } from './message-rights';
import type { CustomMessage, TextMessage } from './records';

/** Later messages wait for a look-up, so nobody causes one after another. */
const LOOK_UP_PAUSE_MS = 5000;

type Message = TextMessage | CustomMessage;

const listed = (userId: string) => findMember(useUsersModule().users, userId);

const isChat = ({ type }: Message) => type === Kinds.TEXT_MSG || type === Kinds.AT_REPLY_MSG;

function contradictsList(message: Message, sender: MemberRecord): boolean {
  if (message.type === Kinds.STUDENT_INFO) {
    const claimed = message.data.userInfo ?? {};
    // While he was away his video had no place here; the list knows where it stands.
    const isBackOnBoard =
      claimed.on_board && !useClassGlobalModule().getNewOnBoardIdsList.includes(sender.user_id);
    return isBackOnBoard || tellsNews(claimed, sender);
  }
  return isChat(message) && !maySend(message.type, {}, sender);
}

/**
 * Checks each message against its sender's record in the members' list, which also gives the sender's name. Whoever
 * isn't there yet, or does what the list doesn't allow, is looked up at the server first. `isMuted`: all students
 * have been muted.
 */
export function createSenderCheck(loadMembers: () => Promise<unknown>, isMuted: () => boolean): MessageCheck {
  let loading: Promise<unknown> | undefined;
  const refresh = () => (loading ??= loadMembers().finally(() => (loading = undefined)));
  const lookedUpAt = new Map<string, number>();

  function isLookUpDue(userId: string): boolean {
    const now = Date.now();
    if (now - (lookedUpAt.get(userId) ?? -Infinity) < LOOK_UP_PAUSE_MS) return false;
    lookedUpAt.set(userId, now);
    return true;
  }

  const judge = (message: Message, sender: MemberRecord | undefined): boolean => {
    // Without the list nothing is obeyed, but words are still read.
    if (!sender) return isChat(message);
    const data = message.type === Kinds.TEXT_MSG ? {} : message.data;
    if (!maySend(message.type, data, sender, isMuted)) return false;
    message.nick = sender.user_name;
    message.avatar = sender.avatar;
    if (message.type === Kinds.STUDENT_INFO) {
      message.data = { userInfo: checkedArrival(message.data.userInfo, sender) };
    }
    return true;
  };

  return (message) => {
    const sender = listed(message.userId);
    if (sender && message.type === Kinds.STUDENT_INFO) {
      // He may have left a moment ago, and a list is read with that in mind.
      useOperateAuthModule().syncStateNewAction({ userId: sender.user_id, stateType: 'is_online', flag: 1 });
    }
    const isDoubtful = !sender || contradictsList(message, sender);
    if (!isDoubtful || !isLookUpDue(message.userId)) return judge(message, sender);
    return refresh().then(() => judge(message, listed(message.userId)));
  };
}
