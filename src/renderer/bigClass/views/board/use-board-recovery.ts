import { computed, onMounted, onScopeDispose, ref, type Ref } from 'vue';
import { followBoard, onBoardEvent } from '@foundation/board';
import { useClassroom } from '../../page';
import { RELOADED_KEY } from '../../services/user-service';

const MOST_FAILURES = 3;
/** Of courseware pages. */
const LOADED = 2;
const SLIDE_FAILURES = [4, 5, 6];
const DOCUMENT_FAILURES = [4, 5];
/** Of videos. */
const VIDEO_FAILED = 1;
const VIDEO_LOADS = 2;
const VIDEO_LOADED = 3;

/** Makes the board and gets over its failures: by itself three times, then the user decides. */
export function useBoardRecovery(surface: Readonly<Ref<HTMLElement | null>>) {
  const { services } = useClassroom();
  const isVideoLoading = ref(false);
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

  function fail(fileId: string, record: unknown): void {
    log(record);
    failures = { fileId, count: fileId === failures.fileId ? failures.count + 1 : 1 };
    if (failures.count <= MOST_FAILURES) return refreshBoard();
    needManualRefresh.value = true;
    isVideoLoading.value = false;
  }

  function succeed(): void {
    failures.count = 1;
    needManualRefresh.value = false;
  }

  const followPages =
    (failed: readonly number[]) =>
    (status: number, file: { fid: string }): void => {
      if (failed.includes(status)) fail(file.fid, file);
      else if (status === LOADED) succeed();
    };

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
    service.on('pptStatusChanged', followPages(SLIDE_FAILURES)),
    onBoardEvent(service.board, 'TEB_IMAGE_STATUS_CHANGED', followPages(DOCUMENT_FAILURES)),
    service.on('videoStatusChanged', (record) => {
      isVideoLoading.value = record.status === VIDEO_LOADS;
      if (record.status === VIDEO_FAILED) fail(record.fileId, record);
      else if (record.status === VIDEO_LOADED) succeed();
    }),
  ]);

  return {
    /** What covers the board, as `BoardCover` numbers it. */
    failureStatus: computed(() => {
      if (isVideoLoading.value) return 1;
      if (needManualRefresh.value) return 2;
      return boardInitError.value ? 3 : 0;
    }),
    /** The user wants to see the file after all. */
    refreshManually(): void {
      if (!needManualRefresh.value) return;
      refreshBoard();
      failures.count = 1;
    },
    /** Opens the whole class anew. */
    refreshRoom(): void {
      localStorage.setItem(RELOADED_KEY, 'true');
      services.quorvoTrtc.exitRoom();
    },
  };
}
