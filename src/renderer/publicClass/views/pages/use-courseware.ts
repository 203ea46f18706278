import { whenever } from '@vueuse/core';
import { computed, ref, watch } from 'vue';
import { carryOut, failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { isConfirmed, toast } from '@foundation/ui';
import { publicClassIpc } from '../../bridge';
import { usePublicClass } from '../../page';
import type { CoursewareInUse } from '../../records';
import { filterDaviv, isOwn, usePictureModule, usePublicClassStore, useRoomModule } from '../../store';
import { mayInterrupt } from './may-interrupt';
import { useShownPage } from './use-shown-page';

/** The page that this teacher has shown last; kept until the room is left in good order. */
interface LastShown {
  alive_id: string;
  file_id: string;
  active_page: number;
}

/** Documents that are open in the room: which one is looked at, which one the viewers see, and their ends. */
export function useCourseware() {
  const { services } = usePublicClass();
  const { board, presentation, quorvoTim, room: server } = services;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const picture = usePictureModule();
  const shownPage = useShownPage();
  const last = ref<LastShown>();

  function readLast(): void {
    const stored = LocalStore.getSingleData('courseUsingConfig') as LastShown | undefined;
    last.value = stored?.alive_id === room.roomInfo.alive_id ? stored : undefined;
  }
  readLast();
  whenever(
    () => last.value && live.coursewareUsingIds.includes(last.value.file_id),
    () => (live.selectedFileId = last.value!.file_id),
    { immediate: true, once: true },
  );
  watch(() => live.coursewareActive, readLast);
  watch(
    () => live.coursewareActive?.file_id,
    () => services.sensorsLogService.click('课件'),
  );

  const isShown = ({ file_id }: CoursewareInUse) => live.coursewareActive?.file_id === file_id;
  /** Outside a round table nobody takes away what another teacher shows. */
  const mayClose = (courseware: CoursewareInUse) =>
    !isShown(courseware) || live.useCourseIsMe || room.isRoundTable;

  async function close(courseware: CoursewareInUse): Promise<void> {
    const { file_id, file_name, file_type, fid } = courseware;
    const presenter = () => (shownPage.value?.fileId === fid ? shownPage.value.userId : undefined);
    const before = presenter();
    if (!(await isConfirmed({ title: filterDaviv(t('l_closeCourseware')) })) || !mayClose(courseware)) return;
    const now = presenter();
    // The teacher has agreed only to end what was shown before the question.
    if (now !== before && now !== undefined && !isOwn(now)) {
      toast.warning(`“${shownPage.value!.userName}” ${filterDaviv(t('l_startedDemonstrateCourseware'))}`);
      return;
    }
    const { wanted } = picture;
    const isAsked = wanted?.kind === 'course' && wanted.courseware.file_id === file_id;
    if (now !== undefined || isAsked) await presentation.end();
    if (presenter() !== undefined) return;
    try {
      await carryOut<unknown>(
        () => server.deselectCourseware(courseware),
        async () => (await server.getCourseware()).every((open) => open.file_id !== file_id) || undefined,
      );
    } catch (error) {
      toast.error(failureText(error));
      return;
    }
    // The document was opened again while a slow server closed it.
    if (live.coursewareUsingIds.includes(file_id)) return;
    if (last.value?.file_id === file_id) LocalStore.clearData('courseUsingConfig');
    readLast();
    board.board?.deleteFile(fid);
    quorvoTim
      .sendStatusSyncMsg('deleteCourseware', { courseware: { file_id, file_name, file_type } })
      .catch(publicClassIpc.logFailure);
  }

  function turn(by: 1 | -1): void {
    publicClassReport({ content: by > 0 ? '切换课件至下一步' : '切换课件至上一步' });
    presentation.turn(by);
  }

  async function show(index: number): Promise<void> {
    const { coursewareSelected: selected } = live;
    if (selected && (await mayInterrupt(presentation))) await presentation.showCourseware(selected, index);
  }

  const isSelectedShown = () => shownPage.value?.fileId === live.coursewareSelected?.fid;
  /** Of the selected document: the page that is shown, or was last. */
  const currentIndex = computed(() =>
    isSelectedShown() ? shownPage.value!.index : (live.coursewareSelected?.active_page ?? 0) - 1,
  );
  /** The teacher who shows this page of the selected document. */
  function presenterOf(index: number): string | undefined {
    if (!isSelectedShown() || index !== currentIndex.value) return undefined;
    return picture.isMine ? t('l_demonstrating') : shownPage.value!.userName;
  }

  /** The page is asked for, and viewers don't see it yet. */
  function isAwaited(index: number): boolean {
    const { wanted } = picture;
    const isKind =
      wanted?.kind === 'course' && wanted.courseware.file_id === live.coursewareSelected?.file_id;
    return isKind && wanted.page === index;
  }

  const wasLast = (index: number) =>
    !live.coursewareActive &&
    last.value?.file_id === live.coursewareSelected?.file_id &&
    last.value?.active_page === index + 1;

  return {
    isShown,
    mayClose,
    close,
    show,
    turn,
    currentIndex,
    presenterOf,
    isAwaited,
    wasLast,
    isFirstPage: computed(() => shownPage.value?.index === 0),
    isLastPage: computed(() => live.coursewareActive?.page_count === (shownPage.value?.index ?? 0) + 1),
  };
}
