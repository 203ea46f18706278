import { isOwnFile } from '@common/environment';
import { isOwnDrawing, pictureIn, type SyncRecord } from '../../../whiteboard/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { hadRightUntilNow } from '../../world/rights';
import type { World } from '../../world/world';
import { studentOf } from './class-members';
import { liveInRoom, teachesIn } from './may-enter';

/** Twice what any drawing takes; a longer one would be loaded by everybody who enters. */
const LONGEST_RECORD = 8000;

export const isStudentId = (userId: string) => userId.includes('lu_');

interface BoardUser {
  appId: string;
  userId: string;
}

/** Viewers of a live. */
export function looksOn(world: World, classId: string, { appId, userId }: BoardUser): boolean {
  const live = appId === PUBLIC_CLASS_APP_ID ? liveInRoom(world, classId) : undefined;
  return Boolean(live && !teachesIn(world, live, userId));
}

/** Which changes a member may ever make: students of a class draw, and change nothing that others have drawn. */
export function mayChange(
  { world, origin }: Pick<CloudServices, 'world' | 'origin'>,
  classId: string,
  user: BoardUser,
): (record: SyncRecord) => boolean {
  if (looksOn(world, classId, user)) return () => false;
  if (!isStudentId(user.userId)) return () => true;
  return (record) => {
    const picture = pictureIn(record);
    // Any other server would learn who is in the class.
    const isOwnPicture = picture === undefined || isOwnFile({ platform: origin() }, picture);
    const isShort = JSON.stringify(record).length <= LONGEST_RECORD;
    return isOwnPicture && isShort && isOwnDrawing(record, user.userId);
  };
}

/** Whether a member has the right to draw at this moment, or had it when he drew what arrives only now. */
export function mayDraw(world: World, userId: string): boolean {
  const student = studentOf(world, userId);
  return !student || hadRightUntilNow(student.member, 'is_forbid_board', world.now());
}
