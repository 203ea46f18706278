import type { RoleCode } from '@common/records';
import type { EntranceIpc } from '@foundation/bridge';

const ROOMS = ['bigClass', 'publicClass'] as const;
const OPENING_DELAY_MS = 1000;

let isOpening = false;

/**
 * Hands a lesson or live over to its room: `storeRecord` leaves the record where the room reads it, then
 * the window opens. False, with nothing changed, while another room is open or on its way: that one
 * still reads the record that was stored for it.
 */
export async function openRoom(
  ipc: EntranceIpc,
  room: (typeof ROOMS)[number],
  role: RoleCode,
  storeRecord: () => void,
): Promise<boolean> {
  if (isOpening || ROOMS.some((name) => ipc.getWindowInfo(name, 'isVisible') !== undefined)) return false;
  isOpening = true;
  ipc.setClientRole(role);
  storeRecord();
  await new Promise((resolve) => setTimeout(resolve, OPENING_DELAY_MS));
  isOpening = false;
  ipc.createRenderes(room);
  return true;
}
