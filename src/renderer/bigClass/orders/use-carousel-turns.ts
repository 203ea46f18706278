import { onScopeDispose } from 'vue';
import { wait } from '@common/wait';
import { CarouselModes } from '@classroom/constants';
import { useClassGlobalModule, useOperateAuthModule, useRootStore, useUsersModule } from '@classroom/store';
import { findMember, isAssistantMember, isStudentMember } from '@classroom/store/members';
import { latestOnly } from '@foundation/utilities';
import { useClassroom } from '../page';
import { usePodium } from './podium';

/** Between one who goes down and the next: everybody has seen the free place by then. */
const PODIUM_CHANGE_MS = 1000;

/** The teacher's client moves the students: one down, the next up. */
export function useCarouselTurns() {
  const { _changePodiumStatus } = usePodium(useClassroom().services);
  const classGlobal = useClassGlobalModule();
  const operate = useOperateAuthModule();
  const root = useRootStore();
  const beginRun = latestOnly();
  let turns: ReturnType<typeof setInterval> | undefined;
  let isTurning = false;

  const candidates = () => operate.getNewOnlineAndNotOnPlatformList.filter(isStudentMember);
  const moveUp = (id: string) => _changePodiumStatus(findMember(useUsersModule().users, id), 1);

  function _resetNextOnPlatformIdsList(): void {
    const ids = candidates().map(({ user_id }) => user_id);
    classGlobal.commit('ADD_NEXT_ON_PLATFORM_IDS_LIST', ids);
  }

  /** Fills the free places at once. */
  function openCarousel(): void {
    const free = Math.max(0, root.platformNum - classGlobal.onPlatformUserIdList.length);
    for (const id of classGlobal.nextOnPlatformIdsList.slice(0, free)) void moveUp(id);
    startTurns();
  }

  function startTurns(): void {
    clearInterval(turns);
    const isLatest = beginRun();
    turns = setInterval(() => void _startCarouse(isLatest), classGlobal.carousel.seconds * 1000);
  }

  function stopCarouse(): void {
    clearInterval(turns);
    beginRun();
  }

  /** A slow server takes longer than a turn: the next one then begins later. */
  async function _startCarouse(isRunning: () => boolean): Promise<void> {
    if (isTurning || candidates().length === 0) return;
    isTurning = true;
    try {
      const pause = wait(PODIUM_CHANGE_MS);
      const isFull = classGlobal.onPlatformUserIdList.length >= root.platformNum;
      if (isFull && !(await _goDown())) return;
      await pause;
      if (isRunning()) await _goUp();
    } finally {
      isTurning = false;
    }
  }

  /** False when everybody stays: assistants and those on the board keep their places. */
  async function _goDown(): Promise<boolean> {
    const onBoard = classGlobal.getNewOnBoardIdsList;
    const next = operate.getNewOnPlatformList.find(
      (one) => !isAssistantMember(one) && !onBoard.includes(one.user_id),
    );
    return next !== undefined && _changePodiumStatus(next, 0);
  }

  /** A student who comes up leaves the queue by that; one who was refused keeps his place. */
  async function _goUp(): Promise<void> {
    if (classGlobal.nextOnPlatformIdsList.length === 0) _resetNextOnPlatformIdsList();
    const queue = classGlobal.nextOnPlatformIdsList;
    const isRandom = classGlobal.carousel.carouselMode === CarouselModes.RANDOM;
    const id = queue[isRandom ? Math.floor(Math.random() * queue.length) : 0];
    if (id !== undefined) await moveUp(id);
  }

  onScopeDispose(stopCarouse);
  return { openCarousel, startTurns, stopCarouse, _resetNextOnPlatformIdsList };
}
