import { ref } from 'vue';
import { leaveTrace } from '@foundation/http';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import type { BoardPages } from '@classroom/lesson';
import { usePersonalInfoModule } from '@classroom/store';
import { followBoard, onBoardEvent } from '@foundation/board';
import { t } from '@foundation/language';
import { toast, useLoad } from '@foundation/ui';
import { keepStored } from '../../../keep-stored';
import { useClassroom } from '../../../page';
import type { BoardService } from '../../../services/board/board-service';
import { changePageRecord, isIndependent, pageRecordOf } from './page-records';
import type { PageList } from './use-page-list';

const COVER_MS = 1000;
/** Pause between two page changes: sent at once, they would be merged into none. */
const ALIGNING_MS = 250;

/** Whether everybody sees the teacher's page of the shown file, or students turn the pages themselves. */
export function usePageSync(list: PageList) {
  const { services } = useClassroom();
  const { quorvoMsg, courseManage } = services;
  const self = usePersonalInfoModule();
  const syncingBoard = ref(false);
  let wasSynced = true;

  function cover(): void {
    syncingBoard.value = true;
    setTimeout(() => (syncingBoard.value = false), COVER_MS);
  }

  function reportPage(isFirst: boolean): void {
    const { fileId, currentIndex } = list;
    courseManage.updateBoardPage(fileId, currentIndex, isFirst).catch(leaveTrace);
  }

  /** A user who returns finds the page on which free turning began for him. */
  function keepOwnPage(): void {
    changePageRecord(list.fileId, { boardPage: list.currentIndex });
    reportPage(false);
  }

  function tellStudent(isSynced: boolean): void {
    if (isSynced) toast.error(t('c_IndependentPageDisableStudent'));
    else toast.info(t('c_IndependentPageEnableStudent'));
  }

  function tellStaff(isSynced: boolean): void {
    toast.success(t(isSynced ? 'c_IndependentPageDisable' : 'c_IndependentPageEnable'));
  }

  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.BOARD_SYNC_MSG}`, ({ data }) => {
      const { boardSyncStatus, maxPage, fileId = list.fileId } = data;
      if (typeof boardSyncStatus !== 'boolean' || !Number.isInteger(maxPage)) return;
      changePageRecord(fileId, { boardSyncStatus, boardMaxPage: maxPage });
      if (boardSyncStatus === wasSynced) return;
      wasSynced = boardSyncStatus;
      (self.selfIsStaff ? tellStaff : tellStudent)(boardSyncStatus);
      if (boardSyncStatus) cover();
      else keepOwnPage();
    }),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.BOARD_SYNC_MSG}`, ({ data }) => {
      // Another file may have been opened meanwhile.
      const { boardSyncStatus, fileId = list.fileId } = data;
      const page = services.quorvoBoard?.getFileInfo(fileId)?.currentPageIndex ?? 0;
      changePageRecord(fileId, { boardSyncStatus });
      void keepStored(() => courseManage.updateBoardSyncStatus(fileId, boardSyncStatus, page), {
        isWanted: () => isIndependent(fileId) !== boardSyncStatus,
      });
      if (boardSyncStatus === wasSynced) return;
      wasSynced = boardSyncStatus;
      if (!boardSyncStatus) return keepOwnPage();
      cover();
      if (services.quorvoBoard) alignPages(services.quorvoBoard);
    }),
  );

  /** Brings everybody to the page that is shown here: to another one and back, as only changes travel. */
  function alignPages(service: BoardService): void {
    const { board } = service;
    const { fileId } = list;
    const boards = board.getFileBoardList(fileId);
    const own = boards[list.currentIndex];
    // From the first page the way leads forward, as there is none before it.
    const other = boards[list.currentIndex - 1] ?? boards[list.currentIndex + 1];
    if (!own || !other) return;
    const steps = service.getFileInfo(fileId)?.currentPageStep ?? 0;
    board.gotoBoard(other);
    setTimeout(() => {
      if (service !== services.quorvoBoard || fileId !== list.fileId) return;
      board.gotoBoard(own);
      for (let step = 0; step < steps; step++) board.nextStep();
    }, ALIGNING_MS);
  }

  /** This board has its files, and its pages are restored. */
  let isLoaded = false;
  let isRestored = false;

  /**
   * Brings this member back to the pages where he left, or where his board failed. Where the board has stayed open,
   * only changes during a short break can be missing.
   */
  function restore({ page_info }: BoardPages): void {
    const service = services.quorvoBoard;
    if (!service || !isLoaded) return;
    const isHere = isRestored;
    isRestored = true;
    const files = Object.entries(page_info ?? {});
    if (files.length === 0) return isHere ? undefined : reportPage(true);
    for (const [fileId, { max_page_no, is_sync_wb, u_page_no }] of files) {
      changePageRecord(fileId, {
        boardMaxPage: Number(max_page_no),
        boardSyncStatus: Number(is_sync_wb) === 1,
        boardPage: Number(u_page_no),
      });
    }
    wasSynced = !isIndependent(list.fileId);
    if (wasSynced || isHere) return;
    const own = service.board.getFileBoardList(list.fileId)[pageRecordOf(list.fileId).boardPage];
    // Only here: the others have pages of their own.
    service.board.setDataSyncEnable(false);
    if (own) service.board.gotoBoard(own);
    service.board.setDataSyncEnable(true);
  }

  // Asked until answered: a teacher who doesn't know that students turn pages freely would end it by mistake.
  const { load } = useLoad(() => courseManage.getBoardPageInfo(), restore);
  followBoard(services, (service) => {
    isLoaded = false;
    isRestored = false;
    return [
      // The board reports this after each refresh, too.
      onBoardEvent(service.board, 'TEB_HISTROYDATA_SYNCCOMPLETED', () => {
        isLoaded = true;
        void load();
      }),
    ];
  });

  return { syncingBoard };
}
