import { computed } from 'vue';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { publicClassIpc } from '../../bridge';
import { usePublicClass } from '../../page';
import { isOwn, useMulTeachersModule, usePublicClassStore, useRoomModule } from '../../store';

const MOST_WHITEBOARDS = 20;

/** The blank pages of the whiteboard: which one is shown, and what becomes of them. */
export function useWhiteboards() {
  const { services } = usePublicClass();
  const { board, presentation, quorvoTim } = services;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const teachers = useMulTeachersModule();
  /** Counted from 0; -1 while nobody shows any. */
  const shownIndex = computed(() => teachers.getActiveUsingWhiteboard.activePage - 1);

  /** Who shows this page; outside a round table only the own one counts. */
  function presenterOf(index: number): string | undefined {
    if (index !== shownIndex.value) return undefined;
    if (teachers.useBoardIsMe) return t('l_demonstrating');
    return room.isRoundTable ? teachers.usingWhiteboard.activeUserName : undefined;
  }

  async function add(): Promise<void> {
    if (live.coursewareActive) toast.warning(t('l_addWhiteboardError'));
    else if (board.shown.whiteboards.length >= MOST_WHITEBOARDS) toast.error(t('l_tooMuchWhiteboard'));
    else if (teachers.boardOnStage || (teachers.othersOnStage && !room.isRoundTable)) {
      await presentation.showWhiteboard('new');
    } else board.addPage();
  }

  const isOthers = (index: number) =>
    index === shownIndex.value && !room.isRoundTable && !isOwn(teachers.usingWhiteboard.activeUserId);

  async function remove(page: string): Promise<void> {
    const place = () => board.shown.whiteboards.indexOf(page);
    if (isOthers(place())) {
      const message = t('l_currentDelBoard');
      await isConfirmed({ title: t('inform'), message, confirmText: t('l_ISee'), cancelText: '' });
      return;
    }
    if (!(await isConfirmed({ title: t('l_closeDrawBoard') }))) return;
    // Others may have deleted it, or shown it, while the teacher was asked.
    if (place() < 1 || isOthers(place())) return;
    if (place() === shownIndex.value && !(await presentation.end())) return;
    board.board?.deleteBoard(page);
    quorvoTim.sendStatusSyncMsg('deleteBoard').catch((error) => publicClassIpc.consoleLog(error, 'warn'));
  }

  return { pages: computed(() => board.shown.whiteboards), shownIndex, presenterOf, add, remove };
}
