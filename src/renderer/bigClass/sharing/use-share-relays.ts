import { onScopeDispose, watch } from 'vue';
import {
  useClassGlobalModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareMemberModule,
  useScreenShareModule,
} from '@classroom/store';
import { dismissConfirm } from '@foundation/ui';
import { useClassroom } from '../page';

/** The screen sharing's functions for the page. */
export interface ScreenSharing {
  showScreenCaptureDialog(mode: 'single' | 'multi', from: 'LeftBar' | 'MultiShare', action?: string): void;
  _hideDialog(): void;
  sendQuitShareIm(): void;
  /** Takes a student off the list; when his screen was watched, the next one's follows. */
  removeStudent(userId: string): void;
}

interface Parts {
  capture: () => ScreenSharing | null | undefined;
  failedTip: () => { show(): void; hide(): void } | null | undefined;
  /** Seconds that the class runs. */
  rangeTime: () => number;
}

/** Passes on what the sharing of screens means for the room's parts and windows. */
export function useShareRelays({ capture, failedTip, rangeTime }: Parts) {
  const { services, ipc } = useClassroom();
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  const self = usePersonalInfoModule();

  watch(
    () => chosen.getPanelState,
    (isOpen) => useClassGlobalModule().commit('setGlobalMaskShow', isOpen),
  );

  function clearDialog(types: readonly string[]): void {
    types.forEach(dismissConfirm);
    failedTip()?.hide();
  }

  function autoStopScreenShare(): void {
    capture()?._hideDialog();
    if (share.getIsMultiShare) {
      capture()?.sendQuitShareIm();
      chosen.commit('setPanelState', false);
    }
    if (share.getCurrentSharingUserId === self.getSelfUserId) {
      ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'passive-exit');
    }
    clearDialog(['close-stop-screen-share']);
  }

  /** The server may still refuse the end of the class: until then a share that a colleague leads goes on. */
  function stopWithClass(): void {
    const isOthers = share.getIsMultiShare && share.getControllerId !== self.getSelfUserId;
    if (!isOthers || useRootStore().afterClass) autoStopScreenShare();
  }
  onScopeDispose(services.courseManage.on('auto-stop-screen-share', stopWithClass));

  function tellStart(mode: string): void {
    if (!share.getIsOpenScreenCapture) return;
    ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'start-screen-share', { time: rangeTime(), mode });
  }

  function confirmShareFailed(): void {
    if (share.getIsMultiShare) capture()?.showScreenCaptureDialog('multi', 'MultiShare', 'retry');
    // A student was asked for a share that is over by now.
    else if (self.selfIsStaff) capture()?.showScreenCaptureDialog('single', 'LeftBar', 'retry');
  }

  /** A share of several screens goes on without a student who left, and ends without its controller. */
  function followDeparture(userId: string): void {
    if (!share.getIsMultiShare) return;
    if (userId === share.getControllerId) autoStopScreenShare();
    else capture()?.removeStudent(userId);
  }

  return { autoStopScreenShare, clearDialog, tellStart, confirmShareFailed, followDeparture };
}
