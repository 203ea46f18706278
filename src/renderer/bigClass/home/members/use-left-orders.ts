import { onScopeDispose } from 'vue';
import { findMember, isStudentMember, usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { useClassroom } from '../../page';

/** Random, so that not all members ask at the same moment. */
const ASK_SPREAD_MS = 5000;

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
    if (mayBeStaff) timers.add(setTimeout(adopt, Math.random() * ASK_SPREAD_MS));
  });
  onScopeDispose(() => {
    stop();
    timers.forEach(clearTimeout);
  });
}
