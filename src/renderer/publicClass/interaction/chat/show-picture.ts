/*
 * Hands a picture's address to the image viewer's window and then shows that window; during a
 * recording it only warns.
 */
import { toast } from '@foundation/ui';
import { publicClassIpc } from '../../bridge';
import { useRoomModule } from '../../store';
import { chatText } from './texts';

/** In a window of its own. */
export function showPicture(address: string): void {
  if (useRoomModule().roomInfo.reocrd_status === 1) {
    toast.warning(chatText('notWhileRecording'));
    return;
  }
  publicClassIpc.sendToWindowId(publicClassIpc.getImgViewerId(), 'sendImgUrlToImgViewer', address);
  publicClassIpc.showImgViewer();
}
