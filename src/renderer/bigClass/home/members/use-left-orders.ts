import { onScopeDispose } from 'vue';
import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { findMember, isStudentMember, useUsersModule } from '@classroom/store';
import { useClassroom } from '../../page';

/** Every order is stored within this time, or its sender has been trying since. */
const ORDER_MS = 30_000;
/** Random, so that not all members ask at the same moment. */
const ASK_SPREAD_MS = 5000;
const TALK: readonly number[] = [Kinds.TEXT_MSG, Kinds.AT_REPLY_MSG, Kinds.STUDENT_INFO];

/**
 * A teacher or assistant who leaves, perhaps by a crash, brings his last orders to the server no more: `adopt` is
 * called when this client should take up what the server holds.
 */
export function useLeftOrders(adopt: () => void): void {
  const { quorvoMsg, quorvoTim } = useClassroom().services;
  const orderedAt = new Map<string, number>();
  const timers = new Set<ReturnType<typeof setTimeout>>();

  const subscriptions = [
    quorvoMsg.on('getCustomMsg', ({ type, userId }) => {
      const sender = findMember(useUsersModule().users, userId);
      if (sender && !isStudentMember(sender) && !TALK.includes(type)) orderedAt.set(userId, steadyNow());
    }),
    quorvoTim.on('user-leave-room', ({ userId }) => {
      if (steadyNow() - (orderedAt.get(userId) ?? -Infinity) > ORDER_MS) return;
      orderedAt.delete(userId);
      timers.add(setTimeout(adopt, Math.random() * ASK_SPREAD_MS));
    }),
  ];
  onScopeDispose(() => {
    subscriptions.forEach((stop) => stop());
    timers.forEach(clearTimeout);
  });
}
