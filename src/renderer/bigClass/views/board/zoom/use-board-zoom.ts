/*
 * Keeps one number, the board's size in percent, in step with the board in both directions.
 * Buttons and the wheel go through `setScale`, which limits the value and writes it; sync events
 * and most changes of page or file read it back. Between them stands a mark for a turn made here:
 * it decides whether the next change of page or file imposes this side's size or takes over the
 * board's.
 */
import { useEventListener } from '@vueuse/core';
import { ref, type Ref } from 'vue';
import { useAuthModule, usePersonalInfoModule } from '@classroom/store';
import { BoardTools, DEFAULT_FILE, followBoard } from '@foundation/board';
import { limitRate } from '@foundation/utilities/rate-limits';
import { useClassroom } from '../../../page';
import type { BoardService } from '../../../services/board/board-service';
import { actionsOf, BoardActions } from '../board-actions';
import { isIndependent } from '../pages/page-records';

/**
 * From 100 the steps lead over 125 and 150 up to 300; a step from 290 would give 315 and ends at
 * 300.
 */
export const ZOOM = { least: 100, most: 300, step: 25, presets: [100, 150, 200, 250, 300] } as const;
const WHEEL_MS = 300;

/** How large the teaching side shows the board; the others see the same. */
export function useBoardZoom(surface: Readonly<Ref<HTMLElement | null>>) {
  const { services } = useClassroom();
  const self = usePersonalInfoModule();
  const boardScale = ref<number>(ZOOM.least);

  // Does nothing for members who aren't staff or while there is no board, so the shown number
  // never runs ahead of a board that can't follow.
  function setScale(percent: number): void {
    const service = services.quorvoBoard;
    if (!self.selfIsStaff || !service) return;
    boardScale.value = Math.min(ZOOM.most, Math.max(ZOOM.least, percent));
    service.setBoardScale(boardScale.value);
    if (boardScale.value === ZOOM.least) leaveZoomTool(service);
  }
  const stepScale = (by: 1 | -1) => setScale(boardScale.value + by * ZOOM.step);

  /** Only a magnified board can be moved. */
  function leaveZoomTool(service: BoardService): void {
    if (service.board.getToolType() === BoardTools.zoom) service.setType(BoardTools.pen);
  }

  const turnWheel = limitRate(stepScale, WHEEL_MS);
  useEventListener(
    surface,
    'wheel',
    (event: WheelEvent) => {
      // A plain wheel keeps its usual effect. With Ctrl the browser would enlarge the whole page,
      // which is why the default is prevented even while a video forbids zooming.
      if (!event.ctrlKey && !event.altKey) return;
      event.preventDefault();
      // A purely sideways turn has a `deltaY` of 0 and must not count as a step down.
      if (event.deltaY && !useAuthModule().getIsMP4) turnWheel(event.deltaY < 0 ? 1 : -1);
    },
    { passive: false },
  );

  followBoard(services, (service) => {
    const read = () => {
      boardScale.value = service.getBoardScale();
      if (boardScale.value === ZOOM.least) leaveZoomTool(service);
    };
    const follow = (value: Parameters<typeof actionsOf>[0]) => {
      if (actionsOf(value).some(({ action }) => action === BoardActions.ZOOMED)) read();
    };
    let shownFile: string | undefined;
    /** Only who turns a page or opens a file sets its size: the others may know an older one. */
    let isOwnTurn = false;
    // The board may be magnified already when it is followed, so the starting value comes from it.
    read();
    return [
      service.on('boardDataUpdated', ({ value }) => {
        // Once set, the mark outlasts later updates without a shown page, until a change of page
        // or file uses it up.
        isOwnTurn ||= actionsOf(value).some(({ action }) => action === BoardActions.SHOWN);
      }),
      service.on('boardSyncDataUpdated', follow),
      service.on('sendBoardSyncData', follow),
      service.on('fileChanged', ({ fid }) => {
        // Neither the first file nor a repeated report of the same one counts as another file, so
        // neither resets the size or the tool.
        const isOther = shownFile !== undefined && shownFile !== fid;
        shownFile = fid;
        if (isOther && isOwnTurn) setScale(ZOOM.least);
        else read();
        isOwnTurn = false;
        if (isOther && self.selfIsStaff) service.setType(BoardTools.pen);
      }),
      service.on('gotoBoard', (_boardId, fileId) => {
        // A page of a file not yet reported is left to `fileChanged`. Returning before the mark is
        // cleared matters: that handler still needs to know whose turn it was.
        if (fileId !== shownFile) return;
        const isOwn = isOwnTurn || isIndependent(fileId);
        isOwnTurn = false;
        if (fileId === DEFAULT_FILE) {
          read();
          if (boardScale.value === ZOOM.least) service.setType(BoardTools.pen);
        } else if (self.selfIsStaff && isOwn) {
          // Courseware keeps its size from page to page, and the teacher his tool.
          service.board.setBoardScale(boardScale.value);
        } else read();
      }),
    ];
  });

  return { boardScale, setScale, stepScale };
}
