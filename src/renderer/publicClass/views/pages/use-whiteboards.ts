import { computed } from 'vue';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { publicClassIpc } from '../../bridge';
import { usePublicClass } from '../../page';
import {
  isOwn,
  useMulTeachersModule,
  usePictureModule,
  usePublicClassStore,
  useRoomModule,
} from '../../store';
import { mayInterrupt } from './may-interrupt';
import { useShownPage } from './use-shown-page';

const MOST_WHITEBOARDS = 20;

/** The blank pages of the whiteboard: which one is shown, and what becomes of them. */
export function useWhiteboards() {
  const { services } = usePublicClass();
  const { board, presentation, quorvoTim } = services;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const teachers = useMulTeachersModule();
  const picture = usePictureModule();
  const shownPage = useShownPage();
  /** Counted from 0; -1 while nobody shows any. */
  const shownIndex = computed(() => (shownPage.value?.kind === 'board' ? shownPage.value.index : -1));

  /** The teacher who shows this page; outside a round table only the own one counts. */
  function presenterOf(index: number): string | undefined {
    if (index !== shownIndex.value) return undefined;
    if (picture.isMine) return t('l_demonstrating');
    return room.isRoundTable ? shownPage.value!.userName : undefined;
  }

  /** The page is asked for, and viewers don't see it yet. */
  const isAwaited = (page: string) => picture.wanted?.kind === 'board' && picture.wanted.page === page;

  async function show(index: number): Promise<void> {
    if (await mayInterrupt(presentation)) await presentation.showWhiteboard(index);
  }

  /** A pause leaves the whiteboard in the picture, though nobody shows it any more. */
  const isOnShow = () => (room.streamPushing ? teachers.boardOnStage : teachers.useBoardIsMe);

  async function add(): Promise<void> {
    if (live.coursewareActive) toast.warning(t('l_addWhiteboardError'));
    else if (board.shown.whiteboards.length >= MOST_WHITEBOARDS) toast.error(t('l_tooMuchWhiteboard'));
    else if (!isOnShow() && (!teachers.othersOnStage || room.isRoundTable)) board.addPage();
    else if (await mayInterrupt(presentation, t('l_currentAddBoard')))
      await presentation.showWhiteboard('new');
  }

  async function remove(page: string): Promise<void> {
    const place = () => board.shown.whiteboards.indexOf(page);
    const presenter = () => (place() === shownIndex.value ? shownPage.value?.userId : undefined);
    const before = presenter();
    const isOthers = before !== undefined && !room.isRoundTable && !isOwn(before);
    if (!isOthers && !(await isConfirmed({ title: t('l_closeDrawBoard') }))) return;
    // Others may have deleted it while the teacher was asked.
    if (place() < 1) return;
    const now = presenter();
    // Or shown it: he has agreed only to end what was shown before.
    if (isOthers || (now !== before && now !== undefined && !isOwn(now))) {
      const message = t('l_currentDelBoard');
      await isConfirmed({ title: t('inform'), message, confirmText: t('l_ISee'), cancelText: '' });
      return;
    }
    if (now !== undefined || isAwaited(page)) await presentation.end();
    if (presenter() !== undefined) return;
    board.board?.deleteBoard(page);
    quorvoTim.sendStatusSyncMsg('deleteBoard').catch(publicClassIpc.logFailure);
  }

  const pages = computed(() => board.shown.whiteboards);
  return { pages, shownIndex, presenterOf, isAwaited, show, add, remove };
}
