import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import type { RoleCode } from '@common/records';
import type { EntranceIpc } from '@foundation/bridge';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import type { EntrancePage } from './page';

const ROOMS = ['bigClass', 'publicClass'] as const;
const OPENING_DELAY_MS = 1000;
/** A window that has not come by then never will; busy machines take many seconds. */
const ARRIVAL_MS = 30_000;
const LOOK_MS = 100;

let isOpening = false;

/**
 * Whether a room is open or opening. Its stored record must not be overwritten then, for the room still
 * reads it.
 */
export const hasRoom = (ipc: EntranceIpc): boolean =>
  isOpening || ROOMS.some((name) => ipc.getWindowInfo(name, 'isVisible') !== undefined);

/**
 * Hands a lesson or live over to its room: `storeRecord` leaves the record where the room reads it, then
 * the window opens. False, with nothing changed, while there is another room.
 */
export async function openRoomWindow(
  { ipc, services }: EntrancePage,
  room: (typeof ROOMS)[number],
  role: RoleCode,
  storeRecord: () => void,
): Promise<boolean> {
  if (hasRoom(ipc)) return false;
  isOpening = true;
  services.user.switchRole(role);
  storeRecord();
  // Starts the browser's processes for camera and sound, which take long and which the room needs at once.
  navigator.mediaDevices?.enumerateDevices().catch(() => {});
  await wait(OPENING_DELAY_MS);
  ipc.createRenderes(room);
  const limit = steadyNow() + ARRIVAL_MS;
  const isThere = () => ipc.getWindowInfo(room, 'isVisible') !== undefined;
  while (steadyNow() < limit && !isThere()) await wait(LOOK_MS);
  isOpening = false;
  if (!isThere()) toast.error(t('openFailed'));
  return true;
}
