import { isOwnRoleStaff } from '@common/roles';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../../app-ids';
import { recordingRoomId } from '../../recording/ids';
import { MINUTE, SECOND, secondsUntil } from '../../world/clock';
import type { Lesson, Live } from '../../world/model';
import { memberId, recorderId } from '../../world/open-room';
import type { World } from '../../world/world';

const STUDENTS_ENTER_BEFORE_SECONDS = (30 * MINUTE) / SECOND;

export type Service = 'group' | 'media' | 'board';

/** By the id of its audio/video room, which its whiteboard and its teachers' group bear as well. */
export const liveInRoom = ({ data }: World, id: string): Live | undefined =>
  Object.values(data.lives).find(({ room_id }) => room_id === id);

/** By either of its groups, the teachers' or the viewers'. */
export const liveAt = ({ data }: World, id: string): Live | undefined =>
  Object.values(data.lives).find(({ room_id, group_id }) => [room_id, group_id].includes(id));

/** Which class of a lesson that is held again and again its room belongs to now; 0 for other rooms. */
export const classNumberIn = ({ data }: World, id: string): number =>
  Object.values(data.lessons).find(({ room_id }) => room_id === id)?.class_no ?? 0;

export const teachesIn = ({ data }: World, { lecturers }: Live, userId: string): boolean =>
  lecturers.some((unionid) => data.people[unionid]?.real_user_id === userId);

/** The board is prepared before the class, maybe with tomorrow's test: who is only a student comes later. */
export function isOpenTo(world: World, { state, start_at, people }: Lesson, unionid: string): boolean {
  if (state !== 0 || secondsUntil(start_at, world.now()) <= STUDENTS_ENTER_BEFORE_SECONDS) return true;
  return people.some((entry) => entry.unionid === unionid && isOwnRoleStaff(entry.role));
}

/**
 * A signature says who somebody is, not where they belong: the room of a class is for its members, the one
 * where it is recorded for the teaching side. In a live only the teachers' group is closed to viewers: what
 * they may send into the other places is up to each hub. Other rooms come into being with their first member, but no
 * boards: the server keeps each one that was asked for.
 */
export function mayEnter(
  world: World,
  appId: string,
  roomId: string,
  userId: string,
  service: Service,
): boolean {
  if (appId === BIG_CLASS_APP_ID) {
    const lesson = Object.values(world.data.lessons).find(
      (known) => known.room_id === roomId || recordingRoomId(known) === roomId,
    );
    if (!lesson) return service !== 'board';
    if (userId === recorderId(lesson)) return true;
    const people =
      lesson.room_id === roomId ? lesson.people : lesson.people.filter(({ role }) => isOwnRoleStaff(role));
    const member = people.find(({ unionid, role }) => memberId(lesson, unionid, role) === userId);
    // A class can be moved after its members have got their signatures.
    return !!member && isOpenTo(world, lesson, member.unionid);
  }
  if (appId === PUBLIC_CLASS_APP_ID && service === 'group') {
    const live = liveAt(world, roomId);
    return !live || live.group_id === roomId || teachesIn(world, live, userId);
  }
  // Anybody can be a viewer.
  if (appId === PUBLIC_CLASS_APP_ID && service === 'board') return liveInRoom(world, roomId) !== undefined;
  return true;
}
