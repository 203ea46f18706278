import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, usePersonalInfoModule } from '@classroom/store';
import { followBoard } from '@foundation/board';
import { getFileExtension } from '@foundation/utilities/text';
import { useClassroom } from '../../../page';

/** A video as the board's current file locks the board for everybody. */
export function useVideoLock(): void {
  const { services } = useClassroom();
  const { quorvoMsg } = services;
  const type = Kinds.AUTH_BOARD_ISMP4;
  const setLocked = (isVideo: boolean) => useAuthModule().commit('setAuthObj', { type, status: isVideo });

  /** "" until the board has loaded: it shows none of the class's files before. */
  let toldFile = '';
  let isInGroup = false;
  followBoard(services, (board) => [board.on('fileChanged', followFile), board.on('gotoBoard', followFile)]);
  function followFile(): void {
    if (services.quorvoBoard?.getCurrentFile() !== toldFile) tellVideoFile();
  }

  function tellVideoFile(): void {
    const board = services.quorvoBoard;
    if (!board?.initFinished) return;
    toldFile = board.getCurrentFile();
    const isVideo = getFileExtension(board.getFileInfo(toldFile)?.downloadURL ?? '') === 'mp4';
    if (isVideo) board.setFakeType();
    setLocked(isVideo);
    if (usePersonalInfoModule().selfIsStaff && isInGroup) {
      quorvoMsg.sentCustomMsg({ type, data: { all: isVideo } });
    }
  }

  endWithScope(
    quorvoMsg.on(`getCustomMsg-${type}`, ({ data }) => setLocked(data.all)),
    quorvoMsg.on('txim-init', (hasEntered) => {
      isInGroup = hasEntered;
      // After a break the board is loaded anew, and may show another file.
      if (!hasEntered) toldFile = '';
      else if (toldFile) tellVideoFile();
    }),
  );
}
