import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { useClassGlobalModule, useOperateAuthModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import type { MessageCheck } from './class-message-service';
import type { MemberLookUps } from './member-look-ups';
import { checkedArrival, maySend, tellsNews } from './message-rights';
import type { CustomMessage, TextMessage } from './records';

/** Rights of a student that a list may not show yet. */
const EVERY_RIGHT = { on_platform: 1, is_forbid_board: 0, is_forbid_words: 0 } as const;

type Message = TextMessage | CustomMessage;

const listed = (userId: string) => findMember(useUsersModule().users, userId);

const isChat = ({ type }: Message) => type === Kinds.TEXT_MSG || type === Kinds.AT_REPLY_MSG;
const dataOf = (message: Message) => (message.type === Kinds.TEXT_MSG ? {} : message.data);

function contradictsList(message: Message, sender: MemberRecord, isMuted: () => boolean): boolean {
  if (message.type === Kinds.STUDENT_INFO) {
    const claimed = message.data.userInfo ?? {};
    // While he was away his video had no place here; the list knows where it stands.
    const isBackOnBoard =
      claimed.on_board && !useClassGlobalModule().getNewOnBoardIdsList.includes(sender.user_id);
    return isBackOnBoard || tellsNews(claimed, sender);
  }
  const isAllowedTo = (member: MemberRecord) => maySend(message.type, dataOf(message), member, isMuted);
  return !isAllowedTo(sender) && isAllowedTo({ ...sender, ...EVERY_RIGHT });
}

/**
 * Checks each message against its sender's record in the members' list, which also gives the sender's name. A
 * sender who isn't in the list yet, or who does what it doesn't allow, is looked up at the server first. `isMuted`:
 * all students have been muted.
 */
export function createSenderCheck(lookUps: MemberLookUps, isMuted: () => boolean): MessageCheck {
  const judge = (message: Message, sender: MemberRecord | undefined): boolean => {
    // Without the list nothing is obeyed, but words are still read.
    if (!sender) return isChat(message);
    if (!maySend(message.type, dataOf(message), sender, isMuted)) return false;
    message.nick = sender.user_name;
    message.avatar = sender.avatar;
    if (message.type === Kinds.STUDENT_INFO) {
      message.data = { userInfo: checkedArrival(message.data.userInfo, sender) };
    }
    return true;
  };

  return (message) => {
    const sender = listed(message.userId);
    // He was called onto the podium while he was away: the list knows whether he stands on the board, too.
    const isBack = message.type === Kinds.STUDENT_INFO && !sender?.is_online && Boolean(sender?.on_platform);
    if (sender && message.type === Kinds.STUDENT_INFO) {
      // The sender may have left a moment ago, and a list is read with that in mind.
      useOperateAuthModule().syncStateNewAction({ userId: sender.user_id, stateType: 'is_online', flag: 1 });
    }
    if (sender && !isBack && !contradictsList(message, sender, isMuted)) return judge(message, sender);
    const lookUp = lookUps.now(message.userId);
    if (lookUp) return lookUp.then(() => judge(message, listed(message.userId)));
    // A message that is refused here in error is made up for by the next members' list.
    void lookUps.soon();
    return judge(message, sender);
  };
}
