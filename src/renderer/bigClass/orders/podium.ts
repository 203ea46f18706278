import { useRights } from './rights';
import { useSeats } from './seats';
import { isMember, type PodiumServices } from './podium-services';

export type { BoardChange } from './rights';
export type { PodiumChange } from './seats';

/** What the teacher's side can do with one member: podium, rights, rewards, board. */
export function usePodium(services: PodiumServices) {
  return {
    ...useSeats(services),
    ...useRights(services),
    checkMsg: (message?: { data?: unknown } | null): boolean => Boolean(message?.data),
    _checkUserInfo: isMember,
  };
}
