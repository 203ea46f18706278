/*
 * Opens a small window with the live as viewers get it, and points the teacher to it when a screen
 * share starts. The tip's button and the returned h5Preview take the same path: fetch a token,
 * hand it with the live's ids to the window, then store that this user needs no more tips.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { toast, type Toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { liveCommands } from '../../services/api';
import { ownUserId, useRoomModule, useStatusBarModule } from '../../store';

const REPORT = { topic: 'startLive:h5Preview' };

/** The live as its viewers see it, in a small window of its own. */
export function useLivePreview() {
  const { services, ipc } = usePublicClass();
  let tip: Toast | undefined;
  // The user's id is part of the key, so teachers who share a computer each get the tip until they
  // have opened a preview themselves.
  const tipKey = `h5TipHasShown_${ownUserId()}` as const;
  let isOpening = false;

  // The share covers the discussion: teachers who never looked into the preview learn of it then.
  const { screen } = services.quorvoTrtc;
  endWithScope(
    screen.on('started', () => {
      tip?.close();
      if (LocalStore.getData(tipKey)[tipKey] === true) return;
      const button = t('l_h5Preview');
      tip = toast.info(t('l_h5PreviewTip'), { button, onOptionClick: () => void h5Preview() });
    }),
    screen.on('stopped', () => tip?.close()),
  );

  async function h5Preview(): Promise<void> {
    tip?.close();
    // A second click while the token is being fetched is dropped, or it would open the window
    // twice.
    if (isOpening) return;
    isOpening = true;
    if (ipc.getWindowInfo('publicClass', 'isAlwaysOnTop')) {
      const isLarge = ipc.getWindowInfo('publicClass', 'isMaximized');
      toast.warning(t(isLarge ? 'l_h5PreviewNoTop' : 'l_publicIsOnTop'));
    }
    try {
      const { ko_token: token } = await liveCommands.openH5Preview();
      if (!token) throw new Error('no ko_token');
      const { app_id: appId = '', alive_id: aliveId = '' } = useRoomModule().roomInfo;
      const source = useStatusBarModule().shared === 'screen' ? 'screenshare' : 'camera';
      ipc.createH5Preview({ appId, aliveId, token, source });
      // Stored only after success: a failed attempt leaves the tip to come back with the next
      // share.
      LocalStore.setData({ [tipKey]: true });
      publicClassReport({ ...REPORT, key: 'open_preview_success' });
    } catch (error) {
      toast.warning(t('l_h5PreviewFailed'));
      publicClassReport({ ...REPORT, key: 'open_preview_failed', error });
    } finally {
      isOpening = false;
    }
  }

  return { h5Preview };
}
