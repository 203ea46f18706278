/*
 * Shows the name of whoever draws or points beside the spot, and takes it away three seconds after
 * the last sign of work. Board records come in through `boardSyncDataUpdated`, the newest point in
 * them is turned into pixels, and `placeLabel` keeps the name inside the board. Labels and timers
 * are both kept by user id, so a member has one label at most.
 */
import { onScopeDispose, reactive } from 'vue';
import { useUsersModule } from '@classroom/store';
import { isAssistantMember, isTeacherMember } from '@classroom/store/members';
import { followBoard } from '@foundation/board';
import { useClassroom } from '../../../page';
import { actionsOf, pointOf } from '../board-actions';
import { isIndependent } from '../pages/page-records';
import type { PageList } from '../pages/use-page-list';

interface PointerLabel {
  /** Pixels within the board's element. */
  left: number;
  top: number;
  userName: string;
  isTeacher: boolean;
  isAssistant: boolean;
}

const SHOWN_MS = 3000;
/** Labels keep away from the edges, and stand beside the pen. */
const EDGE = { side: 40, top: 25 };
/**
 * Measured from the point to the label's top left corner: 3 to the right, 22 up.
 */
const BESIDE = { x: 3, y: -22 };
const RAISED = 15;

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

/** `width` is the label's own, 0 while it is not on the screen. */
export function placeLabel(
  point: { x: number; y: number },
  width: number,
  board: { width: number; height: number },
): { left: number; top: number } {
  // On a board 1000 px wide, a label of 60 px can begin at 900 at most. For a pen at x 1000, y 200
  // it is moved to 900 and raised by 15, since it would lie over the pen otherwise: left 903, top
  // 200 - 15 - 22 = 163.
  const rightmost = board.width - EDGE.side - width;
  const isTooFar = width > 0 && point.x > rightmost;
  const x = isTooFar ? rightmost : point.x;
  // Clamped before the offset is added: on a height of 500, y 490 becomes 475 and the top 453.
  const y = clamp(isTooFar ? point.y - RAISED : point.y, EDGE.top, board.height - EDGE.top);
  return { left: x + BESIDE.x, top: y + BESIDE.y };
}

/** Names of those who draw or point, for as long as they do. */
export function usePointerLabels(list: PageList, findLabel: (userId: string) => HTMLElement | undefined) {
  const { services } = useClassroom();
  const users = useUsersModule();
  const labels = reactive(new Map<string, PointerLabel>());
  const timers = new Map<string, ReturnType<typeof setTimeout>>();

  function show(userId: string, point: { x: number; y: number }): void {
    const surface = document.querySelector<HTMLElement>('#content');
    const board = services.quorvoBoard?.board;
    if (!surface || !board) return;
    const { clientWidth: width, clientHeight: height } = surface;
    const member = users.getUserList[userId];
    // At a member's first point there is no label to measure, so the width is 0 and the right edge
    // is not regarded until the next point.
    labels.set(userId, {
      ...placeLabel(board.placeOf(point), findLabel(userId)?.offsetWidth ?? 0, { width, height }),
      userName: member?.user_name ?? '',
      isTeacher: Boolean(member && isTeacherMember(member)),
      isAssistant: Boolean(member && isAssistantMember(member)),
    });
    // Without this the timer of an earlier point would remove a label that is still in use.
    clearTimeout(timers.get(userId));
    timers.set(
      userId,
      setTimeout(() => labels.delete(userId), SHOWN_MS),
    );
  }

  followBoard(services, (service) => [
    service.on('boardSyncDataUpdated', (value) => {
      // Actions without a place give undefined and are passed over; the last one with a place
      // counts.
      const point = actionsOf(value).map(pointOf).findLast(Boolean);
      const isHere = value?.boardId === service.board.getCurrentBoard();
      if (value?.operator && point && isHere && !isIndependent(list.fileId)) show(value.operator, point);
    }),
    service.on('gotoBoard', () => labels.clear()),
  ]);
  onScopeDispose(() => timers.forEach(clearTimeout));

  return labels;
}
