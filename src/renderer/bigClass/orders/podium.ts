import { useBoardPlaces } from './board-places';
import { isMember, type PodiumServices } from './podium-services';
import { useRights } from './rights';
import { usePodiumPlaces } from './podium-places';

/** What the teacher's side can do with one member: podium, rights, rewards, board. */
export function usePodium(services: PodiumServices) {
  const rights = useRights(services);
  return {
    ...usePodiumPlaces(services),
    ...rights,
    ...useBoardPlaces(services, rights),
    checkMsg: (message?: { data?: unknown } | null): boolean => Boolean(message?.data),
    _checkUserInfo: isMember,
  };
}
