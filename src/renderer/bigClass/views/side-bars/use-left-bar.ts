/*
 * Supplies the left bar's state and actions: moving between board and courseware, starting a
 * screen share, and flipping the brush or microphone right for all students. Board events keep the
 * last courseware in savedFID, which showCourseWare uses to find its way back. Switching to the
 * board and sharing the screen both pass isNeedConfirm first. A change of rights is asked,
 * committed to the store, then sent to the room, and taken back if sending fails.
 */
import { computed, onScopeDispose, ref } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, useBoardModule, useRootStore, useScreenShareModule } from '@classroom/store';
import { DEFAULT_FILE, followBoard } from '@foundation/board';
import { t, type TextKey } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../page';

type AllRight = typeof Kinds.AUTH_MIC_MSG | typeof Kinds.AUTH_BOARD_MSG;

/**
 * Keyed by the present state, not the wanted one: with all microphones on, changeAuth takes `on`
 * and asks whether to mute them.
 */
const QUESTIONS: Record<AllRight, { on: TextKey; off: TextKey }> = {
  [Kinds.AUTH_BOARD_MSG]: { on: 'c_isCancelBrushAll', off: 'c_isAuthorizingBrushAll' },
  [Kinds.AUTH_MIC_MSG]: { on: 'c_isMuteAllMicrophones', off: 'c_isTurnOnAllMicrophones' },
};

/** Board, courseware, screen share, and the rights of all students. */
export function useLeftBar(openScreenShare: () => void) {
  const { services } = useClassroom();
  const auth = useAuthModule();
  const root = useRootStore();
  const sharing = useScreenShareModule();
  /** The courseware that was shown last: the way back to it. */
  const savedFID = ref<string>();
  const isCourseWare = ref(false);
  const showDialog = ref(false);

  function getSavedFid(fileId: string): void {
    isCourseWare.value = fileId !== DEFAULT_FILE;
    // The default file leaves savedFID alone, so after courseware A and then the board, A is still
    // the way back.
    if (isCourseWare.value) savedFID.value = fileId;
    // A file the board has no record of is forgotten, or showCourseWare would switch to it instead
    // of opening the dialog.
    if (savedFID.value && !services.quorvoBoard?.getFileInfo(savedFID.value)) savedFID.value = undefined;
  }

  followBoard(services, (board) => [
    board.on('fileChanged', ({ fid }) => getSavedFid(fid)),
    board.on('gotoBoard', (_boardId, fileId) => getSavedFid(fileId)),
  ]);
  // The courseware can ask for a share too; it takes the same path as the button, with the same
  // questions and checks.
  onScopeDispose(services.quorvoCourseWare.on('useShareScreen', () => void showScreenCapture()));

  /** Students who turn the pages themselves lose that: the teacher is asked first. */
  function isNeedConfirm(title: TextKey): Promise<boolean> {
    const file = services.quorvoBoard?.getCurrentFile() ?? '';
    const info = useBoardModule().getBoardSyncInfo[file];
    // Just an explicit false leads to the question. A file without a sync record resolves to true
    // at once, which callers read as "go on".
    if (info?.boardSyncStatus !== false) return Promise.resolve(true);
    return isConfirmed({
      title: t(title),
      confirmText: t('sure'),
      cancelText: t('cancel'),
      buttonRightDown: true,
      isShadowClose: false,
      confirmType: 'close-after-class',
      width: 480,
    });
  }

  async function switchBoard(): Promise<void> {
    if (!(await isNeedConfirm('c_stopIndependentPage'))) return;
    services.quorvoBoard?.switchFile();
    auth.commit('setAuthObj', { type: Kinds.AUTH_BOARD_ISMP4, status: false });
  }

  function showCourseWare(): void {
    const board = services.quorvoBoard;
    // Goes back to the remembered courseware unless it is already in view. With nothing
    // remembered, no board, or that very file open, the dialog appears instead.
    if (savedFID.value && board && savedFID.value !== board.getCurrentFile()) {
      board.switchFile(savedFID.value);
      return;
    }
    showDialog.value = true;
    services.sensorsLogService.sentLog('ADM01004_upload_courseware');
  }

  async function showScreenCapture(): Promise<void> {
    if (!(await isNeedConfirm('c_stopIndependentPageScreen'))) return;
    // Read after the question, so a class that ended while it was open is noticed.
    if (!root.inClass) {
      toast.error(t('c_screenSharingDisableMsg'));
      return;
    }
    const hasWindow = root.getSubWinCreated.includes('bigClassScreenShareWindowSelect');
    // A press during loading is dropped, unless the selection window already exists: then
    // openScreenShare runs again.
    if (!hasWindow && sharing.getShareIsLoading) return;
    sharing.commit('updateShareIsLoading', true);
    services.sensorsLogService.sentLog('ADM01004_open_screen_sharing');
    openScreenShare();
  }

  async function changeAuth(kind: AllRight): Promise<void> {
    // Fixed before the question: it picks the wording and, negated, the state to set afterwards.
    const isOn = Boolean(auth.getAuthObj[kind]);
    // The brush needs a running class; the microphones have no such condition here.
    if (kind === Kinds.AUTH_BOARD_MSG && !root.inClass) {
      toast.error(t('c_boardAuthDisableMsg'));
      return;
    }
    if (kind === Kinds.AUTH_BOARD_MSG && !isOn) services.sensorsLogService.sentLog('ADM01004_all_authorize');
    if (kind === Kinds.AUTH_MIC_MSG && isOn) services.sensorsLogService.sentLog('ADM01004_all_close_mike');
    const isSure = await isConfirmed({ title: t(QUESTIONS[kind][isOn ? 'on' : 'off']) });
    // A colleague may have answered the same question meanwhile: what was asked counts.
    if (isSure) await confirmChangeAuth(kind, !isOn);
  }

  /** The switch goes back when the room could not be told. */
  async function confirmChangeAuth(kind: AllRight, all: boolean): Promise<void> {
    auth.commit('setAuthObj', { type: kind, status: all });
    // `flag` is the inverse of `all`: granting to everyone sends 0, withdrawing sends 1.
    const data = { all, flag: all ? 0 : 1 } as const;
    const isTold = await services.courseManage.sendLessonParamsByIm({ type: kind, data });
    if (!isTold) auth.commit('setAuthObj', { type: kind, status: !all });
  }

  return {
    isCourseWare,
    showDialog,
    isSharing: computed(() => sharing.getIsOpenScreenCapture),
    isBeforeClass: computed(() => root.beforeClass),
    hasAllMicrophones: computed(() => Boolean(auth.getAuthObj[Kinds.AUTH_MIC_MSG])),
    hasAllBoards: computed(() => Boolean(auth.getAuthObj[Kinds.AUTH_BOARD_MSG])),
    switchBoard,
    showCourseWare,
    showScreenCapture,
    changeAuth,
  };
}
