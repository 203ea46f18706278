import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../app-ids';
import { recordingRoomId } from '../recording/ids';
import { memberId, recorderId } from '../world/open-room';
import type { World } from '../world/world';

/**
 * A signature says who somebody is, not where they belong: the room of a class is for its members, the one
 * where it is recorded for the teaching side, that of a live for its teachers. Other rooms come into being
 * with whoever enters them.
 */
export function mayEnter({ data }: World, appId: string, roomId: string, userId: string): boolean {
  if (appId === BIG_CLASS_APP_ID) {
    const lesson = Object.values(data.lessons).find(
      (known) => known.room_id === roomId || recordingRoomId(known) === roomId,
    );
    if (!lesson || userId === recorderId(lesson)) return true;
    const people = lesson.room_id === roomId ? lesson.people : lesson.people.filter(({ role }) => role !== 1);
    return people.some(({ unionid, role }) => memberId(lesson, unionid, role) === userId);
  }
  if (appId === PUBLIC_CLASS_APP_ID) {
    const live = Object.values(data.lives).find(({ room_id, group_id }) =>
      [room_id, group_id].includes(roomId),
    );
    return !live || live.lecturers.some((unionid) => data.people[unionid]?.real_user_id === userId);
  }
  return true;
}
