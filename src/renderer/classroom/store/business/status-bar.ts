import type { ProblemKind } from '@foundation/devices/texts';
import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';

interface PreviewPlace {
  currentIndex: number;
  count: number;
}

export const useStatusBarModule = defineSharedStore(StoreModulePaths.statusBarModule, {
  state: () => ({
    /** The browser's own state of the network. */
    online: true,
    /** The audio/video service is connected. */
    isRoomReached: true,
    /** The messaging service is connected: without it the board and the members' rights aren't updated. */
    hasMessages: true,
    /** Why nobody hears this member, whatever he may do; "" while his microphone works. */
    microphoneProblem: '' as ProblemKind | '',
    boardPreview: { currentIndex: 0, count: 0, show: true },
  }),
  getters: {
    getOnline: (state) => state.online,
    /** Nobody sees or hears this member, and the pictures of the others stand still. */
    isCutOff: (state) => !state.online || !state.isRoomReached,
    getBoardPreview: (state) => state.boardPreview,
    /** "2/10" */
    getBoardPreviewInfo: ({ boardPreview }) => `${boardPreview.currentIndex + 1}/${boardPreview.count}`,
  },
  commits: {
    setOnline: setter('online'),
    setRoomReached: setter('isRoomReached'),
    setHasMessages: setter('hasMessages'),
    setMicrophoneProblem: setter('microphoneProblem'),
    toggleBoardPreviewShow(state) {
      state.boardPreview.show = !state.boardPreview.show;
    },
    setBoardPreviewInfo({ boardPreview }, { currentIndex, count }: Partial<PreviewPlace>) {
      if (typeof currentIndex === 'number') boardPreview.currentIndex = currentIndex;
      if (typeof count === 'number') boardPreview.count = count;
    },
  },
});
