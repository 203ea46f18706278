import { onScopeDispose } from 'vue';
import {
  findMember,
  hasMovedLately,
  isStudentMember,
  usePersonalInfoModule,
  useUsersModule,
} from '@classroom/store';
import { askSpread } from '../../ask-spread';
import { useClassroom } from '../../page';

/**
 * A teacher or assistant who leaves, perhaps by a crash, brings his last orders to the server no more, nor tells the
 * room what the server has done: `adopt` is called when this client should take up what the server holds.
 */
export function useLeftOrders(adopt: () => void): void {
  const timers = new Set<ReturnType<typeof setTimeout>>();
  const stop = useClassroom().services.quorvoTim.on('user-leave-room', ({ userId }) => {
    const { users } = useUsersModule();
    const left = findMember(users, userId);
    // Who has just entered may have no list yet that tells who has left.
    const mayBeStaff = left
      ? !isStudentMember(left)
      : !findMember(users, usePersonalInfoModule().getSelfUserId);
    // After a break, an earlier leave is told when he is back already.
    if (mayBeStaff || hasMovedLately(userId)) timers.add(setTimeout(adopt, askSpread()));
  });
  onScopeDispose(() => {
    stop();
    timers.forEach(clearTimeout);
  });
}
