import { leaveTrace } from '@foundation/http';
import { useEventListener } from '@vueuse/core';
import { computed } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { followBoard, type BoardRecord } from '@foundation/board';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { keepStored } from '../../../keep-stored';
import { useClassroom } from '../../../page';
import type { BoardService } from '../../../services/board/board-service';
import { actionsOf, BoardActions } from '../board-actions';
import { changePageRecord, isIndependent, pageRecordOf } from './page-records';
import { boardText } from '../texts';
import type { PageList } from './use-page-list';

const changesBoard = (value: BoardRecord['value']): boolean =>
  actionsOf(value).some(({ action }) => action === BoardActions.SHOWN);

/**
 * A plain button keeps the focus after its click, and a tool has it as soon as it opens; text, menus and dialogs
 * need the arrows themselves.
 */
const leavesArrows = (focused: Element | null): boolean =>
  focused === document.body ||
  Boolean(focused?.matches('#live-room, #live-body button:not([role]), .tool-window'));

/** Turning pages, and how far: students get as far as the teaching side has been. */
export function usePageTurns(list: PageList, isLocked: () => boolean) {
  const { services } = useClassroom();
  const { courseManage } = services;
  const self = usePersonalInfoModule();
  const hasOwnPage = computed(() => isIndependent(list.fileId));
  const share = useScreenShareModule();
  /** Behind a shared screen nobody sees which page the arrow keys would turn. */
  const mayTurn = computed(
    () => (self.selfIsStaff || hasOwnPage.value) && !isLocked() && !share.getIsOpenScreenCapture,
  );
  const isFirst = computed(() => list.currentIndex === 0);
  const isLast = computed(() => list.currentIndex >= list.pages.length - 1);
  const isAtLimit = computed(
    () => !self.selfIsStaff && list.currentIndex >= pageRecordOf(list.fileId).boardMaxPage,
  );

  /** A step or a turn runs until the board tells its end: what is pressed meanwhile would count double. */
  let isTurning = false;
  /** The page changes because of this member, who then tells how far the class has come. */
  let isOwnTurn = false;

  function turn(service: BoardService, action: () => void): void {
    isTurning = true;
    isOwnTurn = true;
    // With pages of one's own the others stay where they are.
    if (hasOwnPage.value) service.board.setDataSyncEnable(false);
    action();
    service.board.setDataSyncEnable(true);
  }

  function goToPage(index: number): void {
    const service = services.quorvoBoard;
    const isThere = index >= 0 && index < list.pages.length;
    const isAllowed = self.selfIsStaff || index <= pageRecordOf(list.fileId).boardMaxPage;
    if (service && isThere && isAllowed && mayTurn.value) turn(service, () => service.chooseFile(index));
  }

  function step(by: 1 | -1): void {
    const service = services.quorvoBoard;
    const info = service?.getFileInfo(list.fileId);
    if (!service || !info || isTurning || !mayTurn.value) return;
    const { board } = service;
    const { currentPageIndex: page, currentPageStep, slideStepData } = info;
    const isWithinPage = by > 0 ? currentPageStep < (slideStepData[page] ?? 1) - 1 : currentPageStep > 0;
    if (list.hasSteps && isWithinPage) {
      turn(service, () => (by > 0 ? board.nextStep() : board.prevStep()));
      return;
    }
    if (by > 0 ? isLast.value || isAtLimit.value : isFirst.value) return;
    service.toggleSelfSwitchBoard(true);
    turn(service, () => (by > 0 ? board.nextBoard() : board.prevBoard()));
  }

  const tellState = (): void => {
    const { fileId } = list;
    const { boardSyncStatus, boardMaxPage: maxPage } = pageRecordOf(fileId);
    const data = { boardSyncStatus, maxPage, fileId };
    services.quorvoMsg.sentCustomMsg({ type: Kinds.BOARD_SYNC_MSG, data });
  };

  let lastFile: string | undefined;

  function followPage(): void {
    const { fileId, currentIndex: page } = list;
    const isOwn = isOwnTurn;
    isTurning = false;
    isOwnTurn = false;
    // Everybody is being brought to one page.
    if (isLocked()) return;
    // The first page after a change of the file is no turn: the record of that file holds it.
    if (fileId !== lastFile) {
      lastFile = fileId;
      return;
    }
    if (hasOwnPage.value) {
      changePageRecord(fileId, { boardPage: page });
      courseManage.updateBoardPage(fileId, page, false).catch(leaveTrace);
    }
    if (page <= pageRecordOf(fileId).boardMaxPage) return;
    changePageRecord(fileId, { boardMaxPage: page });
    if (!isOwn || !self.selfIsStaff) return;
    void keepStored(() => courseManage.updateBoardMaxPage(fileId, page), {
      isWanted: () => pageRecordOf(fileId).boardMaxPage === page,
    });
    tellState();
  }

  let toldFile: string | undefined;

  followBoard(services, (service) => {
    // A board that failed no longer tells the end of a turn.
    isTurning = false;
    return [
      service.on('gotoBoard', followPage),
      service.on('stepChanged', () => {
        isTurning = false;
      }),
      service.on('fileChanged', ({ fid }) => {
        // Also one that others opened during a break.
        lastFile = fid;
        toldFile ??= fid;
        const { currentIndex: page } = list;
        const { boardMaxPage, ...record } = pageRecordOf(fid);
        if (record.boardSyncStatus && boardMaxPage < page) {
          changePageRecord(fid, { boardMaxPage: page, boardPage: page });
        }
      }),
      // The member who switches the file tells its state; the others' records may be older.
      service.on('sendBoardSyncData', (value) => {
        if (!changesBoard(value) || list.fileId === toldFile) return;
        toldFile = list.fileId;
        if (self.selfIsStaff) tellState();
      }),
      service.on('boardSyncDataUpdated', (value) => {
        if (changesBoard(value)) toldFile = list.fileId;
      }),
    ];
  });

  useEventListener(window, 'keydown', (event) => {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as 1 | -1 | undefined;
    if (!by || !leavesArrows(document.activeElement) || !mayTurn.value) return;
    event.preventDefault();
    step(by);
  });

  /** Lets the students turn this file's pages, or takes them along again. */
  async function toggleIndependentPage(): Promise<void> {
    const { fileId } = list;
    const boardSyncStatus = hasOwnPage.value;
    const maxPage = Math.max(pageRecordOf(fileId).boardMaxPage, list.currentIndex);
    services.sensorsLogService.sentLog('click_butt', {
      page_button: '学员自主翻页',
      button_status: boardSyncStatus ? '0' : '1',
    });
    const isTold = await courseManage.sendLessonParamsByIm({
      type: Kinds.BOARD_SYNC_MSG,
      data: { boardSyncStatus, maxPage, fileId },
    });
    if (!isTold) toast.error(boardText('notTold'));
    else toast.success(t(boardSyncStatus ? 'c_IndependentPageDisable' : 'c_IndependentPageEnable'));
  }

  return { hasOwnPage, isFirst, isLast, isAtLimit, goToPage, step, toggleIndependentPage };
}
