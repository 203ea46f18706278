import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';

interface PreviewPlace {
  currentIndex: number;
  count: number;
}

export const useStatusBarModule = defineSharedStore(StoreModulePaths.statusBarModule, {
  state: () => ({ online: true, boardPreview: { currentIndex: 0, count: 0, show: true } }),
  getters: {
    getOnline: (state) => state.online,
    getBoardPreview: (state) => state.boardPreview,
    /** "2/10" */
    getBoardPreviewInfo: ({ boardPreview }) => `${boardPreview.currentIndex + 1}/${boardPreview.count}`,
  },
  commits: {
    setOnline: setter('online'),
    toggleBoardPreviewShow(state) {
      state.boardPreview.show = !state.boardPreview.show;
    },
    setBoardPreviewInfo({ boardPreview }, { currentIndex, count }: Partial<PreviewPlace>) {
      if (typeof currentIndex === 'number') boardPreview.currentIndex = currentIndex;
      if (typeof count === 'number') boardPreview.count = count;
    },
  },
});
