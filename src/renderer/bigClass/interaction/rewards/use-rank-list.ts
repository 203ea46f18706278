/*
 * Gives the award list its rows and its way to close. The rows are worked out anew from the
 * members' store when rewards change; with equal rewards the greater id comes first.
 */
import { computed, ref } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useUsersModule } from '@classroom/store';
import { isStudentMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { useClassroom } from '../../page';
import { useToolClose } from '../../tool-window/tool-closing';

/**
 * Cut before the teaching side is filtered out: with two teachers among the first 20, 18 rows
 * remain.
 */
const MOST_ROWS = 20;

/** By rewards, then by id. Places are counted over everybody: a teacher among the first takes one. */
export const ranked = (members: readonly Readonly<MemberRecord>[]): Readonly<MemberRecord>[] =>
  [...members]
    .sort(
      (left, right) => (right.reward || 0) - (left.reward || 0) || (right.user_id > left.user_id ? 1 : -1),
    )
    .slice(0, MOST_ROWS)
    .filter(isStudentMember);

export function useRankList() {
  const { services } = useClassroom();
  const { checkToolAuth } = useToolClose();
  const isBusy = ref(false);

  return {
    isStaff: services.user.isStaff(),
    rankList: computed(() => ranked(Object.values(useUsersModule().users))),
    // Changes nothing in the store itself: it sends the order to close, with the token that
    // `useStoredRankList` needs for its request to the server.
    async hide(): Promise<void> {
      if (isBusy.value) return;
      // Set before the token is asked for, so a second press meanwhile sends no second order.
      isBusy.value = true;
      const token = await checkToolAuth(Tools.RANK_LIST);
      isBusy.value = false;
      if (!token) return;
      services.quorvoMsg.sentCustomMsg({ type: Kinds.RANK_LIST_MSG, data: { action: 'close', token } });
    },
  };
}
