/*
 * Finds the member and the class's room behind a user id, and tells students from the others. The
 * lesson's id is the second part between underscores: "lt_1001_t1" leads to lesson 1001. Both
 * functions return undefined when they find nobody.
 */
import { isStudentMember } from '@common/roles';
import { find } from '../../world/find';
import { roomOf } from '../../world/open-room';
import type { Member, Room } from '../../world/room-model';
import type { World } from '../../world/world';

export interface ClassMember {
  member: Member;
  room: Room;
}

/** The member with this id, which holds the id of his class. */
export function classMember({ data }: World, userId: string): ClassMember | undefined {
  const lesson = find(data.lessons, userId.split('_')[1]);
  if (!lesson) return undefined;
  // The lesson's present room serves if it lists the member; otherwise roomOf is asked with the
  // people of the world, so somebody whom that room lacks can still be found.
  const isKnown = lesson.room && Object.hasOwn(lesson.room.members, userId);
  const room = isKnown ? lesson.room! : roomOf(lesson, data.people);
  const member = find(room.members, userId);
  return member && { member, room };
}

/** Undefined for everybody else. */
export function studentOf(world: World, userId: string): ClassMember | undefined {
  const found = classMember(world, userId);
  return found && isStudentMember(found.member) ? found : undefined;
}
