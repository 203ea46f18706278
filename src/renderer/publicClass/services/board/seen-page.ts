import { untilAnswered } from '@foundation/http';
import { publicClassIpc } from '../../bridge';
import { keepWhatIsSeen, useMulTeachersModule, usePublicClassStore, useRoomModule } from '../../store';
import type { RoomService } from '../room/room-service';

const LONGEST_LOOK_MS = 10_000;
const MOST_LOOKS = 5;

/** Loads what viewers see, pages before streams: a stream that is newer than its page is no lost page. */
async function look(room: RoomService): Promise<boolean> {
  const end = Date.now() + LONGEST_LOOK_MS;
  const load = async () => {
    await Promise.all([room.getCourseware(), room.getUsingWhiteboard()]);
    await room.refreshOnlineUsers();
  };
  try {
    await untilAnswered(load, () => Date.now() < end);
    return true;
  } catch (error) {
    publicClassIpc.consoleLog(error, 'warn');
    return false;
  }
}

/**
 * Several teachers of a round table may show something at the same moment: viewers see whom the server heard last. False
 * when that is another one; the own page has ended then. `record` tells the server once more who shows it.
 */
export async function isPageSeen(
  room: RoomService,
  isMine: () => boolean,
  record: () => Promise<void>,
): Promise<boolean> {
  for (let looks = 0; looks < MOST_LOOKS; looks += 1) {
    if (!useRoomModule().isRoundTable || !(await look(room))) break;
    const { getScreenSharingUser: sharer, whiteboardActive } = useMulTeachersModule();
    if (!sharer && isMine()) break;
    if (sharer || whiteboardActive || usePublicClassStore().coursewareActive) {
      await room.endOwnPages().catch((error) => publicClassIpc.consoleLog(error, 'warn'));
      keepWhatIsSeen();
      return false;
    }
    // A screen has ended the page, but the picture with the page came after it.
    await record();
  }
  return true;
}
