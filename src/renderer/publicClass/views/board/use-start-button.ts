/*
 * Builds the button that puts a page before the viewers. A press picks the file by the current
 * mode, reads its current page from the board, asks whether it may interrupt, and then has the
 * presentation service show it.
 */
import { computed } from 'vue';
import { DEFAULT_FILE } from '@foundation/board';
import { t } from '@foundation/language';
import { usePublicClass } from '../../page';
import { usePictureModule, usePublicClassStore, useStatusBarModule } from '../../store';
import { mayInterrupt } from '../pages/may-interrupt';

/** Shows the viewers the whiteboard's or the selected document's page that was shown last, else the first. */
export function useStartButton() {
  const { presentation, board } = usePublicClass().services;
  const live = usePublicClassStore();
  const bar = useStatusBarModule();
  const picture = usePictureModule();

  async function show(): Promise<void> {
    const courseware = bar.uiMode === 'course' ? live.coursewareSelected : undefined;
    // Index 0 serves when there is no board or it doesn't know the file.
    const index = board.board?.getFileInfo(courseware?.fid ?? DEFAULT_FILE)?.currentPageIndex ?? 0;
    if (!(await mayInterrupt(presentation))) return;
    if (courseware) await presentation.showCourseware(courseware, index);
    else await presentation.showWhiteboard(index);
  }

  return computed(() => ({
    text: t('l_startDemonstration'),
    isUnderWay: picture.wanted?.kind === bar.uiMode,
    // The promise is dropped, so callers can't wait for it; isUnderWay tells them about progress.
    run: () => void show(),
  }));
}
