import { LocalStore } from './local-store';

/** Names the person who has logged in, for what only he may find here again, in whatever role. */
export function ownAccount(): string {
  const { unionId, bUserId } = LocalStore.getData('unionId', 'bUserId');
  return unionId || bUserId || 'visitor';
}
