/*
 * Passes a service's reads and writes on to the page's stores, looking each store up inside the
 * call and not when this module loads.
 */
import type { LessonStore } from '../services/lesson-data';
import { useBoardModule } from './business/board';
import { useRootStore } from './root';
import { usePersonalInfoModule } from './shared/personal-info';

/** The store as the lesson's service uses it. */
export const lessonStore: LessonStore = {
  setLessonState: (state) => useRootStore().commit('setLessonState', state),
  setBeforeTime: (seconds) => useRootStore().commit('setBeforeTime', seconds),
  getSelfUserId: () => usePersonalInfoModule().getSelfUserId,
  // Undefined for a board without page info.
  getBoardSyncStatus: (boardId) => useBoardModule().boardPageInfo[boardId]?.boardSyncStatus,
};
