import { reactive } from 'vue';
import { DEFAULT_FILE, followBoard, onBoardEvent } from '@foundation/board';
import { fileKindOf, isSlides } from '@foundation/courseware';
import { useClassroom } from '../../../page';

export interface PageList {
  fileId: string;
  /** Thumbnails of courseware; the boards' ids of a file without them. */
  pages: string[];
  currentIndex: number;
  isCourseware: boolean;
  /** Slides whose pages build up step by step. */
  hasSteps: boolean;
}

/** The pages of the shown file. Views that use it hear the board's events after it. */
export function usePageList(): PageList {
  const { services } = useClassroom();
  const list = reactive<PageList>({
    fileId: DEFAULT_FILE,
    pages: [],
    currentIndex: 0,
    isCourseware: false,
    hasSteps: false,
  });

  followBoard(services, (service) => {
    function read(): void {
      const fileId = service.getCurrentFile();
      const info = service.getFileInfo(fileId);
      if (!info) return;
      const thumbnails = service.board.getThumbnailImages(fileId);
      const isCourseware = thumbnails.length > 0;
      Object.assign(list, {
        fileId,
        isCourseware,
        pages: isCourseware ? thumbnails : info.boardInfoList.map(({ boardId }) => boardId),
        currentIndex: info.currentPageIndex,
        hasSteps: isSlides(fileKindOf(info.title)),
      } satisfies PageList);
    }
    read();
    return [
      service.on('fileChanged', read),
      service.on('gotoBoard', read),
      onBoardEvent(service.board, 'TEB_ADDBOARD', read),
      onBoardEvent(service.board, 'TEB_DELETEBOARD', read),
    ];
  });
  return list;
}
