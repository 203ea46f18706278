import { useEventListener } from '@vueuse/core';
import { computed, onMounted, onScopeDispose, ref, type Ref } from 'vue';
import { followBoard, onBoardEvent } from '@foundation/board';
import { FORMER_HISTORY } from '@platform/whiteboard/wire';
import { useClassroom } from '../../page';
import { leaveFormerClass } from '../../services/class/follow-lesson';

const MOST_FAILURES = 3;
/** States of courseware pages. */
const LOADS = 1;
const LOADED = 2;
const SLIDES = { failures: [4, 5, 6], timeout: 4 };
const DOCUMENTS = { failures: [4, 5], timeout: 5 };
/** States of videos. */
const VIDEO_FAILED = 1;
const VIDEO_LOADS = 2;
const VIDEO_LOADED = 3;

/** Makes the board and gets over its failures: by itself three times, then the user decides. */
export function useBoardRecovery(surface: Readonly<Ref<HTMLElement | null>>) {
  const { services } = useClassroom();
  const isVideoLoading = ref(false);
  const isPageLoading = ref(false);
  const needManualRefresh = ref(false);
  const boardInitError = ref(false);
  let initFailures = 0;
  let failures = { fileId: '', count: 1 };
  let shownFile = '';

  async function create(): Promise<void> {
    try {
      if (surface.value) await services.initQuorvoBoard('content', surface.value);
    } catch (error) {
      createAgain({ msg: String(error) });
    }
  }

  function createAgain(failure: { code?: number; msg: string }): void {
    if (failure.code === FORMER_HISTORY) return void leaveFormerClass(services);
    initFailures += 1;
    if (initFailures > MOST_FAILURES) {
      boardInitError.value = true;
      return;
    }
    log(failure);
    services.quorvoBoard?.destroy();
    void create();
  }

  const log = (error: unknown) => void services.log.recordError(error).catch(() => {});

  function refreshBoard(): void {
    needManualRefresh.value = false;
    services.quorvoBoard?.board.refresh();
  }

  /**
   * `isLate`: the user has waited in vain already, so he may reload at once, while the file is loaded again by
   * itself.
   */
  function fail(fileId: string, record: unknown, isLate = false): void {
    log(record);
    failures = { fileId, count: fileId === failures.fileId ? failures.count + 1 : 1 };
    const isRepeated = failures.count <= MOST_FAILURES;
    if (isRepeated) refreshBoard();
    needManualRefresh.value = isLate || !isRepeated;
    isVideoLoading.value = false;
  }

  function succeed(): void {
    failures.count = 1;
    needManualRefresh.value = false;
  }

  const followPages =
    ({ failures: failed, timeout }: typeof SLIDES) =>
    (status: number, file: { fid: string }): void => {
      isPageLoading.value = status === LOADS;
      if (failed.includes(status)) fail(file.fid, file, status === timeout);
      else if (status === LOADED) succeed();
    };

  /** The user wants to see the file after all. */
  function refreshManually(): void {
    if (!needManualRefresh.value) return;
    refreshBoard();
    failures.count = 1;
  }
  useEventListener(window, 'online', refreshManually);

  onMounted(create);
  onScopeDispose(services.on('boardInitError', (code, msg) => createAgain({ code, msg })));
  followBoard(services, (service) => [
    service.on('fileChanged', ({ fid }) => {
      // A refresh reports the same file once more, maybe after it has failed again.
      if (fid === shownFile) return;
      shownFile = fid;
      isVideoLoading.value = false;
      needManualRefresh.value = false;
    }),
    // A courseware page tells after this that it loads; a blank one tells nothing.
    service.on('gotoBoard', () => {
      isPageLoading.value = false;
      needManualRefresh.value = false;
    }),
    service.on('pptStatusChanged', followPages(SLIDES)),
    onBoardEvent(service.board, 'TEB_IMAGE_STATUS_CHANGED', followPages(DOCUMENTS)),
    service.on('videoStatusChanged', (record) => {
      // After a break films come by that were shown meanwhile.
      if (record.fileId !== service.getCurrentFile()) return;
      isVideoLoading.value = record.status === VIDEO_LOADS;
      if (record.status === VIDEO_FAILED) fail(record.fileId, record);
      else if (record.status === VIDEO_LOADED) succeed();
    }),
  ]);

  return {
    isPageLoading,
    /** The cover over the board, a number of `BoardCover`. */
    failureStatus: computed(() => {
      if (isVideoLoading.value) return 1;
      if (needManualRefresh.value) return 2;
      return boardInitError.value ? 3 : 0;
    }),
    refreshManually,
    /** Opens the whole class anew. */
    refreshRoom: () => services.courseManage.reopenClass(),
  };
}
