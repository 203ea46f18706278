import { watch } from 'vue';
import { usePersonalInfoModule, useScreenShareModule, type SourceKind } from '@classroom/store';
import { isOwnRoleTeacher } from '@common/roles';
import { WINDOW_SIZES } from '@common/window-sizes';
import { CAPTURED } from '@platform/av-engine/constants';
import { useClassroom } from '../../page';

/** Picks and releases what the own screen share captures. */
export function useOwnCapture() {
  const { services, ipc } = useClassroom();
  const { quorvoTrtc } = services;
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  const isRunning = () => share.currentScreenSharingUser.isSharing;

  /** In a live with an audience only people on the podium may send pictures. */
  const isOnPodium = () => isOwnRoleTeacher(self.role) || Boolean(self.userInfo.on_platform);
  const takeAnchorRole = () => void (isOnPodium() || quorvoTrtc.switchAnchorRole());
  const leaveAnchorRole = () => void (isOnPodium() || quorvoTrtc.switchAudienceRole());
  // Leaving the podium makes this client a mere viewer, and its screen would no longer be sent.
  watch(isOnPodium, () => isRunning() && takeAnchorRole());

  let forgetChoice = () => {};

  /**
   * Resolves with what is really captured, or with nothing when the user has cancelled. The latest call
   * counts: an earlier one, or one whose choice was forgotten, never settles.
   */
  function capture(sourceId: string): Promise<SourceKind | undefined> {
    forgetChoice();
    takeAnchorRole();
    if (isRunning()) showWholeWindow();
    return new Promise((resolve) => {
      const finish = (kind?: SourceKind) => {
        forgetChoice();
        resolve(kind);
      };
      const stops = [
        quorvoTrtc.screens.on('on-screen-capture-started', (surface) =>
          finish(surface === CAPTURED.screen ? 'screen' : 'window'),
        ),
        quorvoTrtc.screens.on('on-screen-capture-cancelled', () => {
          if (!isRunning()) release();
          finish();
        }),
      ];
      forgetChoice = () => stops.forEach((stopListening) => stopListening());
      if (!quorvoTrtc.screens.onSelectScreenCapture(sourceId)) finish();
    });
  }

  /** The browser asks within the window, and a strip of videos is too small for that. */
  function showWholeWindow(): void {
    const { width, height } = WINDOW_SIZES.bigClassLeast;
    const x = Math.round((screen.width - width) / 2);
    const y = Math.round((screen.height - height) / 2);
    ipc.setDisplayWindow('bigClass', true, { width, height, x, y });
  }

  function release(): void {
    quorvoTrtc.screens.stopScreenCapture();
    ipc.switchWindow();
    leaveAnchorRole();
  }

  return {
    isRunning,
    isCaptured: () => Boolean(quorvoTrtc.screens.screenName),
    capture,
    forgetChoice: () => forgetChoice(),
    release,
  };
}
