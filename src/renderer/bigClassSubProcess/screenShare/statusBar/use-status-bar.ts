import { computed, nextTick, onScopeDispose, reactive, ref, watch } from 'vue';
import { subWindowIpc as ipc, type RelayedToast } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, ScreenShareEnums } from '@classroom/constants';
import {
  usePersonalInfoModule,
  useScreenShareModule,
  useStudentModule,
  type StoreCopy,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { WINDOW_SIZES } from '@common/window-sizes';
import { t } from '@foundation/language';
import { CAPTURE_PAUSED, CAPTURE_STOPPED } from '@platform/av-engine/constants';
import { shareWindowText } from '../texts';
import { barBounds, centred, type LongToast } from './bar-bounds';
import type { Operation } from './operations';
import { useBarClock } from './use-bar-clock';

const SELF = 'bigClassScreenShareStatusBar';
const PICKER = 'bigClassScreenShareWindowSelect';
const CHAT_TOP = 100;
/** The class window has shrunk by then. */
const FIRST_SHOW_MS = 600;
const FIRST_FOLD_MS = 5000;
const FOLD_MS = 3000;
const TOAST_MS = 3000;
const WATCHED_TIP_MS = 5000;
const { captureEvents } = ScreenShareEnums;

type Toggle = 'videoArea' | 'memberList' | 'interaction' | 'windowSelect';

/** Controls of the class in place of its window, while the user shares the screen. */
export function useStatusBar(copy: StoreCopy) {
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();
  const student = useStudentModule();

  const isRunning = ref(false);
  const isUnfolded = ref(false);
  const isReady = ref(false);
  const tipText = ref(t('c_screenShare'));
  const notice = ref({ type: 'info', message: '' });
  const longToasts = reactive<Record<LongToast, boolean>>({
    delayTipState: false,
    resumeToastState: false,
    handUpToastState: false,
  });
  const delayTip = reactive({
    title: shareWindowText('delayQuestion'),
    confirmText: t('confirm'),
    cancelText: t('cancel'),
    times: 0,
  });
  const opened = reactive<Record<Toggle, boolean>>({
    videoArea: true,
    memberList: false,
    interaction: false,
    windowSelect: false,
  });
  const clock = useBarClock();

  void copy.ready.then(() => (isReady.value = true));
  /** Tells the picker that a share can be ended from here. */
  const announce = () => ipc.sendToTargetWindow(PICKER, 'screen-share-status-bar-initialized', {});

  /* Size. */

  const bounds = computed(() => {
    const names = Object.keys(longToasts) as LongToast[];
    const shown = names.filter((name) => longToasts[name]);
    return barBounds(
      { isUnfolded: isUnfolded.value, toast: notice.value.message, longToasts: shown },
      screen.width,
    );
  });
  let isShown = false;
  watch(bounds, (next) => isShown && ipc.setWindowBounds(SELF, next));

  let foldTimer: ReturnType<typeof setTimeout> | undefined;
  let showTimer: ReturnType<typeof setTimeout> | undefined;
  let toastTimer: ReturnType<typeof setTimeout> | undefined;
  const keepUnfolded = () => clearTimeout(foldTimer);

  function foldLater(delay = FOLD_MS): void {
    keepUnfolded();
    if (isRunning.value) foldTimer = setTimeout(() => (isUnfolded.value = false), delay);
  }

  function unfold(): void {
    keepUnfolded();
    if (isRunning.value) isUnfolded.value = true;
  }

  /* The share. */

  function start({ time = 0 }: { time?: number }): void {
    tipText.value = t('c_screenShare');
    if (!isRunning.value) {
      isRunning.value = true;
      isUnfolded.value = true;
      // The room closes them when a share begins.
      Object.assign(opened, { videoArea: true, memberList: false, interaction: false });
      showTimer = setTimeout(() => {
        isShown = true;
        ipc.setDisplayWindow(SELF, true, bounds.value);
      }, FIRST_SHOW_MS);
    }
    clock.start(time);
    foldLater(FIRST_FOLD_MS);
    if (!self.selfIsStaff) {
      showToast({ message: t('c_shareingAndTeacherWatch'), duration: WATCHED_TIP_MS });
    }
  }

  async function quit(): Promise<void> {
    if (!isRunning.value) return;
    isRunning.value = false;
    isShown = false;
    clock.stop();
    keepUnfolded();
    clearTimeout(showTimer);
    Object.assign(opened, { videoArea: true, memberList: false, interaction: false, windowSelect: false });
    longToasts.resumeToastState = false;
    longToasts.handUpToastState = false;
    // The class's own window asks again.
    if (longToasts.delayTipState) ipc.notifyBigClassRenderer('class-delay-callback', delayTip.times);
    await nextTick();
    ipc.setDisplayWindow(SELF, false);
    isUnfolded.value = false;
    ipc.screenShareQuit();
  }

  function followCapture({ type, reason }: { type?: string; reason?: number }): void {
    const isPaused = type === captureEvents.paused;
    const isStopped = type === captureEvents.stopped && typeof reason === 'number';
    const isMinimised = isPaused && reason === CAPTURE_PAUSED.minimised;
    tipText.value = t(isMinimised ? 'c_shareingWinMin' : 'c_screenShare');
    if (isMinimised) longToasts.resumeToastState = true;
    if (type === captureEvents.resumed && (reason === 0 || reason === 2)) longToasts.resumeToastState = false;
    if (isPaused && reason === CAPTURE_PAUSED.hidden) {
      ipc.sendToTargetWindow(PICKER, 'shared-app-hidden', { hidden: true });
    }
    if (isStopped && reason === CAPTURE_STOPPED.windowClosed) {
      ipc.sendToTargetWindow(PICKER, 'shared-app-closed', { closed: true });
    }
    if (isStopped) void quit();
  }

  /* Notices. */

  function showToast({ type = 'info', message, duration = TOAST_MS }: RelayedToast): void {
    if (!message) return;
    notice.value = { type, message };
    clearTimeout(toastTimer);
    toastTimer = setTimeout(() => (notice.value = { type, message: '' }), duration);
  }

  function answerDelay(isDelayed: boolean): void {
    longToasts.delayTipState = false;
    ipc.notifyBigClassRenderer('class-delay-callback', isDelayed);
  }

  function resume(): void {
    ipc.notifyBigClassRenderer('resume-screen-capture');
  }

  const firstHand = computed(() => student.handsUpList[0]);
  const acceptHand = () =>
    ipc.notifyBigClassRenderer('hand-up-callback', { flag: true, userId: firstHand.value?.userId ?? '' });

  watch(
    () => student.handsUpList.length,
    (count, before) => {
      if (count === 0) longToasts.handUpToastState = false;
      else if (isReady.value && count > before) longToasts.handUpToastState = true;
    },
  );
  watch(
    () => share.getIsShareSound,
    (isOn) => {
      const message = shareWindowText(isOn ? 'soundOn' : 'soundOff');
      if (isReady.value && isRunning.value) showToast({ type: 'success', message });
    },
  );

  /* Buttons. */

  const isOnStage = computed(() => self.role === 0 || Boolean(self.userInfo.on_platform));

  function isActive({ key }: Operation): boolean {
    return key === 'is_forbid_microphone' || key === 'is_forbid_camera' ? !self.userInfo[key] : opened[key];
  }

  function operate(operation: Operation): void {
    if (!isReady.value) return;
    const { key, stageTip, opens } = operation;
    if (stageTip && !isOnStage.value) {
      showToast({ message: t(stageTip) });
    } else if (key === 'is_forbid_microphone' || key === 'is_forbid_camera') {
      const type = key === 'is_forbid_microphone' ? Kinds.AUTH_MIC_MSG : Kinds.AUTH_CAMERA_MSG;
      const userInfo = self.userInfo as MemberRecord;
      const data = { flag: isActive(operation) ? 1 : 0, userInfo } as const;
      ipc.notifyBigClassRenderer('user-module-update', { type, data });
    } else {
      opened[key] = !opened[key];
      if (key === 'videoArea') showVideos(opened.videoArea);
      else if (key === 'windowSelect') togglePicker(opened.windowSelect);
      else if (opens) {
        if (key === 'interaction') ipc.notifyBigClassRenderer('interaction-hide', opened.interaction);
        const place =
          key === 'interaction'
            ? { ...centred(WINDOW_SIZES.interaction), y: CHAT_TOP }
            : centred(WINDOW_SIZES.memberList);
        const data = { ...place, boundsFollowBigClass: false };
        ipc.setBigClassDisplayWindow(opens, { type: 'toggle', data });
      }
    }
  }

  function showVideos(isVisible: boolean): void {
    opened.videoArea = isVisible;
    ipc.setDisplayWindow('bigClass', isVisible);
    ipc.notifyBigClassRenderer('big-class-hide', isVisible);
  }

  function togglePicker(isOpen: boolean): void {
    const place = { bounds: centred(WINDOW_SIZES.windowSelect), boundsFollowBigClass: false };
    const request = { ...place, from: 'StatusBar' } as const;
    if (isOpen) ipc.sendToTargetWindow(PICKER, 'window-select-show', { ...request, mode: 'single' });
    else ipc.sendToTargetWindow(PICKER, 'window-select-hide', request);
  }

  const stops = [
    ipc.registerIpcEvent('start-screen-share', start),
    ipc.registerIpcEvent('trtc-callback', followCapture),
    ipc.registerIpcEvent('passive-exit', () => void quit()),
    ipc.registerIpcEvent('on-toast', (options) => showToast(options ?? {})),
    ipc.registerIpcEvent('on-refresh', () => {
      copy.refresh();
      announce();
    }),
    ipc.registerIpcEvent('class-delay-tip', (tip) => {
      if (tip.type === 'response') {
        longToasts.delayTipState = false;
        return;
      }
      const given = Object.entries(tip.data ?? {}).filter(([, value]) => value);
      Object.assign(delayTip, Object.fromEntries(given));
      if (tip.data?.title) longToasts.delayTipState = true;
    }),
    ipc.registerIpcEvent('big-class-hide', () => showVideos(false)),
    ipc.registerIpcEvent('member-list-hide', () => void (opened.memberList = false)),
    ipc.registerIpcEvent('interaction-hide', () => void (opened.interaction = false)),
    ipc.registerIpcEvent('window-select-hide', () => void (opened.windowSelect = false)),
  ];
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
    copy.stop();
    [foldTimer, showTimer, toastTimer].forEach(clearTimeout);
  });
  announce();

  return {
    isUnfolded,
    tipText,
    notice,
    longToasts,
    delayTip,
    clockText: clock.text,
    firstHand,
    isOnStage,
    isActive,
    unfold,
    keepUnfolded,
    foldLater,
    operate,
    quit,
    answerDelay,
    resume,
    acceptHand,
  };
}
