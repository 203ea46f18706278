import { useBoardPlaces } from './board-places';
import { isMember, type PodiumServices } from './podium-services';
import { useRights } from './rights';
import { usePodiumPlaces } from './podium-places';

/** Commands of teachers and assistants for one member: podium, rights, rewards, board. */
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
