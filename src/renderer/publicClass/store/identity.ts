import { LocalStore } from '@foundation/settings';

/** The teacher of this window; it never changes while the window is open. */
export const ownUserId = () => LocalStore.getData('real_user_id').real_user_id ?? '';

export const isOwn = (userId: unknown) => String(userId) === ownUserId();
