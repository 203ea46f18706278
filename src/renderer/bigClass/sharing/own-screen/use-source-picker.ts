/*
 * Opens the picker window, tracks its state and hands the user's choice on through the events it
 * is given. A request to open goes to `create` when the window doesn't exist yet, and the new
 * window then reports with `window-select-show`; an existing window is shown and greeted at once.
 * The confirmed id is looked up in a fresh list of sources before `onChosen` runs. The functions
 * share `mode`, `isOpen`, `isWanted` and `sourceId`, and the listeners live as long as the
 * surrounding scope.
 */
import { onScopeDispose } from 'vue';
import { OpenWindowFrom } from '@classroom/bridge';
import { ScreenShareEnums } from '@classroom/constants';
import {
  useClassGlobalModule,
  usePersonalInfoModule,
  useScreenShareModule,
  useStatusBarModule,
} from '@classroom/store';
import { SystemInfo } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { sharingText } from '../texts';

export type ShareMode = keyof typeof ScreenShareEnums.shareTypes;

const PICKER = 'bigClassScreenShareWindowSelect';
const OFFLINE_TIP_MS = 10_000;
/** Questions that a new choice makes pointless. */
const OUTDATED_QUESTIONS = ['close-after-class', 'close-stop-screen-share', 'offlineConfirm'];

interface PickerEvents {
  /** The chosen source is still there. */
  onChosen(mode: ShareMode): void;
  /**
   * Runs when the picker window sends `reject-share`; the picker itself changes none of its state
   * then.
   */
  onRejected(): void;
  showHelper(): void;
  shareFailedTip(): void;
  /**
   * Gets the names of the outdated questions, both when a sharer reopens the picker and when a
   * choice is accepted.
   */
  preHandle(types: string[]): void;
}

/** The window in which the user chooses a screen or a window to share. */
export function useSourcePicker(events: PickerEvents) {
  const { services, ipc } = useClassroom();
  const { quorvoTrtc } = services;
  const share = useScreenShareModule();
  const setMask = (isShown: boolean) => useClassGlobalModule().commit('setGlobalMaskShow', isShown);

  let mode: ShareMode | undefined;
  let from: OpenWindowFrom | undefined;
  // True from the greeting or the window's first request for the list until the window reports
  // itself hidden. It keeps a refreshed list from starting another lookup for a closed picker.
  let isOpen = false;
  /** Off again when the reason to open it has gone, perhaps while the window is still being created. */
  let isWanted = false;
  /** Chosen in the share that runs; "" before. */
  let sourceId = '';

  function showScreenCaptureDialog(nextMode: ShareMode, nextFrom: OpenWindowFrom): void {
    mode = nextMode;
    from = nextFrom;
    isWanted = true;
    const { getCurrentSharingUserId: sharerId } = share;
    // Someone who already shares is about to change his source, which needs a connection; without
    // one he gets the tip and no window opens.
    if (sharerId && sharerId === usePersonalInfoModule().getSelfUserId) {
      if (!useStatusBarModule().getOnline) {
        toast.error({ message: sharingText('offline'), duration: OFFLINE_TIP_MS });
      }
      events.preHandle(OUTDATED_QUESTIONS);
    }
    // Undefined while there is no such window.
    if (ipc.getWindowInfo(PICKER, 'isVisible') === undefined) create();
    else {
      const data = { boundsFollowBigClass: true };
      ipc.setBigClassDisplayWindow(PICKER, { type: 'show', data });
      share.commit('updateShareIsLoading', false);
      greet();
    }
  }

  function create(): void {
    const sources = quorvoTrtc.screens.getScreenCaptureList();
    // The empty list must be tested first, because `every` is true for an empty array: on a Mac no
    // source at all would otherwise end in `showHelper` instead of `shareFailedTip`.
    if (sources.length === 0) {
      ipc.consoleLog('Screen share: the system lists no source');
      events.shareFailedTip();
    } else if (SystemInfo.isMac() && sources.every(({ type }) => type === 1)) {
      ipc.consoleLog('Screen share: no window is listed, the permission to record the screen is missing');
      events.showHelper();
    } else ipc.createSubModule(PICKER);
  }

  function greet(): void {
    isOpen = true;
    setMask(true);
    // Tells the window the mode and origin of the latest request, so reopening it for another kind
    // of share replaces the earlier values.
    ipc.sendToTargetWindow(PICKER, 'window-select-show', { mode, from });
  }

  function hide(): void {
    // Cleared before the message, so that a window still loading is sent away when it reports. The
    // mask and `isOpen` stay until `window-select-hide` comes in.
    isWanted = false;
    ipc.sendToTargetWindow(PICKER, 'window-select-hide');
  }

  async function isStillThere(): Promise<boolean> {
    const sources = await quorvoTrtc.screens.onStartScreenCapture(true);
    return Boolean(sourceId && sources?.some((source) => source.sourceId === sourceId));
  }

  async function choose(id: string): Promise<void> {
    // Stored before the check, because `isStillThere` compares the list with this variable and not
    // with an argument.
    sourceId = String(id);
    if (!sourceId || (await isStillThere())) {
      events.preHandle(OUTDATED_QUESTIONS);
      if (mode) events.onChosen(mode);
      return;
    }
    // The picker stays open here, so the user can choose another source.
    ipc.sendToTargetWindow(PICKER, 'abnormal-situation', ScreenShareEnums.windowDisabled);
  }

  const stops = [
    ipc.registerIpcEvent('get-screen-list', () => {
      isOpen = true;
      void quorvoTrtc.screens.onStartScreenCapture();
    }),
    quorvoTrtc.screens.on('show-screen-list', (sources) =>
      ipc.sendToTargetWindow(PICKER, 'get-screen-list', sources),
    ),
    quorvoTrtc.screens.on(
      'screen-list-refreshed',
      () => isOpen && void quorvoTrtc.screens.onStartScreenCapture(),
    ),
    // A new window asks why it was opened.
    ipc.registerIpcEvent('window-select-show', () => (isWanted ? greet() : hide())),
    ipc.registerIpcEvent('get-screen-list-failed', () => events.shareFailedTip()),
    ipc.registerIpcEvent('confirm-share', ({ selectScreenId }) => void choose(selectScreenId)),
    ipc.registerIpcEvent('reject-share', () => events.onRejected()),
    ipc.registerIpcEvent('window-select-hide', () => {
      isOpen = false;
      isWanted = false;
      setMask(false);
    }),
  ];
  // The class is over, and nobody would take the mask away.
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
    hide();
    setMask(false);
  });

  return {
    showScreenCaptureDialog,
    hide,
    isStillThere,
    // A function, since the id changes after this object has been returned.
    choice: () => sourceId,
    /** The next share begins with a choice of its own. */
    forget: () => void (sourceId = ''),
  };
}
