import { useRootStore, useScreenShareModule } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import type { ServicesRoot } from '../../services/services-root';
import type { BigClassIpc } from '@classroom/bridge';

/** The receiver of the picture: the board, or the message that is being written. */
type CaptureOrigin = 'board' | 'chat' | '';

/** The pointer tells that the screenshot is coming: no screenshot shows the pointer. */
const WAITING = 'waits-for-capture';

let origin: CaptureOrigin = '';
let isFollowing = false;

/** Hears the main process's screenshots, once a page. */
function followCaptures(services: ServicesRoot, ipc: BigClassIpc): void {
  if (isFollowing) return;
  isFollowing = true;
  ipc.registerIpcEvent('getCaptureData', (dataUrl) => {
    if (origin === 'board') services.quorvoBoard?.emit('getBoardCaptureData', dataUrl);
    else services.quorvoMsg.emit('getTopBarCaptureData', dataUrl);
  });
  ipc.registerIpcEvent('captureEnded', () => document.documentElement.classList.remove(WAITING));
  ipc.registerIpcEvent('openScreenCapture', () => {
    const mayDraw = services.quorvoBoard?.board.isDrawEnable();
    const isFree = !useScreenShareModule().getIsOpenScreenCapture && !useRootStore().afterClass;
    // Nobody has said where it goes, so it becomes a file and the class doesn't see it.
    if (mayDraw && isFree) ipc.capture('init');
  });
  ipc.registerIpcEvent('captureSaved', (isSaved) => {
    if (isSaved) toast.success(t('c_downloadComplete'));
    else toast.error(t('c_downloadFailed'));
  });
}

/** Screenshots: by a button, or by the global shortcut. */
export function useScreenCaptureShortcut() {
  const { services, ipc } = useClassroom();

  /** "minimum" puts the class's own window out of the way first. */
  function startCapture(type: '' | 'minimum' = '', by: CaptureOrigin = ''): void {
    origin = by;
    ipc.setWindow('open', { name: 'screenCapture', type });
  }

  const showWaiting = () => document.documentElement.classList.add(WAITING);

  followCaptures(services, ipc);
  return { startCapture, showWaiting };
}
