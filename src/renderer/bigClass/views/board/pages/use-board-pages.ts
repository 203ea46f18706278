/*
 * Adds whiteboards up to a limit and deletes them after a question; it never writes to the page
 * list, which changes once the board's own events come back.
 */
import { DEFAULT_FILE } from '@foundation/board';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { throttle } from '@foundation/utilities/rate-limits';
import { useClassroom } from '../../../page';
import type { PageList } from './use-page-list';

const MOST_BOARDS = 10;
const ADDING_MS = 100;
const TOAST_MS = 3000;

/** Blank boards come and go. */
export function useBoardPages(list: PageList) {
  const { services } = useClassroom();
  const add = throttle(() => services.quorvoBoard?.addBoard(), ADDING_MS);
  const refuse = throttle(() => toast.error(t('c_over10WhiteboardMsg')), TOAST_MS);

  return {
    // With 9 pages another board is added, with 10 only the toast appears. For courseware the
    // thumbnails are what is counted.
    addBoard: () => (list.pages.length < MOST_BOARDS ? add() : refuse()),

    async deleteBoard(boardId: string): Promise<void> {
      // Settled before the dialog, so nobody confirms a deletion that is then refused.
      if (boardId === DEFAULT_FILE) {
        toast.info(t('defaultWhiteboardNotDeleted'));
        return;
      }
      if (!(await isConfirmed({ title: t('c_confirmDeleteWhiteboard') }))) return;
      services.quorvoBoard?.deleteBoard(boardId);
      toast.success(t('c_deleteSuccessfuly'));
    },
  };
}
