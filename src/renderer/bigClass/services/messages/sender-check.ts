import { ImCustomMsgKinds as Kinds } from '@classroom/constants/im-messages';
import { useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import type { MessageCheck } from './class-message-service';
import { checkedArrival, maySend, tellsNews } from './message-rights';
import type { CustomMessage } from './records';

const listed = (userId: string) => findMember(useUsersModule().users, userId);

/**
 * Checks each message against its sender's record in the members' list. Whoever isn't there yet, or announces
 * rights that the list doesn't give, is looked up at the server first.
 */
export function createSenderCheck(loadMembers: () => Promise<unknown>): MessageCheck {
  let loading: Promise<unknown> | undefined;
  const refresh = () => (loading ??= loadMembers().finally(() => (loading = undefined)));

  const judge = (message: CustomMessage, sender: MemberRecord | undefined): boolean => {
    if (!sender || !maySend(message.type, message.data, sender)) return false;
    if (message.type === Kinds.STUDENT_INFO) {
      message.data = { userInfo: checkedArrival(message.data.userInfo, sender) };
    }
    return true;
  };

  return (message) => {
    const sender = listed(message.userId);
    const needsLookUp =
      !sender || (message.type === Kinds.STUDENT_INFO && tellsNews(message.data.userInfo ?? {}, sender));
    if (!needsLookUp) return judge(message, sender);
    return refresh().then(() => judge(message, listed(message.userId)));
  };
}
