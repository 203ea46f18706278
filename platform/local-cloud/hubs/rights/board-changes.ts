import { isOwnFile } from '@common/environment';
import { readLiveTemplate, StreamKinds } from '@common/live-picture';
import { isStudentId } from '@common/member-ids';
import { isOwnDrawing, pictureIn, type SyncRecord } from '../../../whiteboard/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { hadRightUntilNow } from '../../world/rights';
import type { Studio } from '../../world/studio-model';
import type { World } from '../../world/world';
import { studentOf } from './class-members';
import { liveInRoom, teachesIn } from './may-enter';

/** Twice what any drawing takes; a longer one would be loaded by everybody who enters. */
const LONGEST_RECORD = 8000;

interface BoardUser {
  appId: string;
  userId: string;
}

/** Viewers of a live. */
export function looksOn(world: World, classId: string, { appId, userId }: BoardUser): boolean {
  if (appId !== PUBLIC_CLASS_APP_ID) return false;
  const live = liveInRoom(world, classId);
  return live !== undefined && !teachesIn(world, live, userId);
}

/** Whether viewers see the board now. During a preview and after a pause the layout may have it, too. */
export const isBoardOnShow = ({ push, template }: Pick<Studio, 'push' | 'template'>): boolean =>
  push.state === 1 && readLiveTemplate(template).appendStream === StreamKinds.board;

/** What teachers prepare on the board is theirs; once it is on show, viewers get all of it, also who comes late. */
export function mayRead(world: World, classId: string, user: BoardUser): boolean {
  if (!looksOn(world, classId, user)) return true;
  const studio = liveInRoom(world, classId)?.studio;
  return studio !== undefined && isBoardOnShow(studio);
}

/** Which changes a member of a class may ever make: students of a class draw, and change nothing that others have drawn. */
export function mayChange(
  { origin }: Pick<CloudServices, 'origin'>,
  userId: string,
): (record: SyncRecord) => boolean {
  if (!isStudentId(userId)) return () => true;
  return (record) => {
    const picture = pictureIn(record);
    // Any other server would learn who is in the class.
    const isOwnPicture = picture === undefined || isOwnFile({ platform: origin() }, picture);
    const isShort = JSON.stringify(record).length <= LONGEST_RECORD;
    return isOwnPicture && isShort && isOwnDrawing(record, userId);
  };
}

/** Whether a member has the right to draw at this moment, or had it when he drew what arrives only now. */
export function mayDraw(world: World, userId: string): boolean {
  const student = studentOf(world, userId);
  return !student || hadRightUntilNow(student.member, 'is_forbid_board', world.now());
}
