import { computed, onScopeDispose, watch } from 'vue';
import { BoardTools, chooseTool, showCursors } from '@foundation/board';
import { usePublicClass } from '../../page';
import { isOwn, useMulTeachersModule, usePictureModule, useRoomModule } from '../../store';

/**
 * Whether this teacher may change the shown page. All boards of a live are one: outside a round table his pen would
 * reach the page that a colleague on stage shows, and the viewers.
 */
export function useDrawingRight() {
  const { board } = usePublicClass().services;
  const picture = usePictureModule();
  const teachers = useMulTeachersModule();

  const mayDraw = computed(() => {
    if (useRoomModule().isRoundTable) return teachers.onStage;
    const { fileId, userId = '' } = picture.page ?? {};
    const isOthers = !isOwn(userId) && teachers.getOnStageUserIds.includes(userId);
    return !isOthers || fileId !== board.shown.fileId;
  });

  function apply(): void {
    if (!board.board) return;
    board.board.setDrawEnable(mayDraw.value);
    // A laser pointer needs no right, and nobody could put it away.
    if (!mayDraw.value) chooseTool(board.board, BoardTools.pen);
    showCursors(board.board);
  }
  watch(mayDraw, apply);
  onScopeDispose(board.on('boardInitFinished', apply));

  return mayDraw;
}
