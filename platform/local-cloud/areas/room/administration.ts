/*
 * Applies one edit to a lesson: the staff first, then the times, then the podium. Each helper
 * leaves its part alone when the edit lacks the fields for it, and returns what the class has to
 * be told. The notices go out after all parts are in place, so a client that asks again on a
 * notice finds the whole edit.
 */
import type { RoleCode } from '@common/records';
import { isOwnRoleTeacher } from '@common/roles';
import type { CloudArea, CloudServices } from '../../contract';
import { SECOND } from '../../world/clock';
import { find } from '../../world/find';
import type { Lesson } from '../../world/model';
import { memberId, roomOf } from '../../world/open-room';
import { newTimes, PODIUM_PLACES, type Access } from './access';
import type { ClassEnd } from './class-end';
import { goDown, onPodium } from './podium';

/** Fields that an administrator may change; times in seconds, staff by `unionid`. */
interface LessonEdit {
  lesson_id: string;
  /**
   * Counted from now, not from the old start.
   */
  starts_in?: number;
  lasts?: number;
  platform_user?: Lesson['platform_user'];
  teachers?: string[];
  assistants?: string[];
}

/** Test hook in place of the administration pages: stores an edit of a lesson and notifies the class. */
export function administrationHooks(
  { world }: CloudServices,
  access: Access,
  { planEnd }: ClassEnd,
): CloudArea['testHooks'] {
  function editTimes(lesson: Lesson, { starts_in, lasts }: LessonEdit): object {
    if (starts_in === undefined && lasts === undefined) return {};
    // Taken before the start moves, so the class keeps its length. One of 3600 seconds that gets
    // only `starts_in: 600` ends 600 + 3600 = 4200 seconds from now.
    const length = lasts === undefined ? lesson.stop_at - lesson.start_at : lasts * SECOND;
    if (starts_in !== undefined) lesson.start_at = world.now() + starts_in * SECOND;
    lesson.stop_at = lesson.start_at + length;
    // Comes after the new `stop_at` is set, because the end is planned from the lesson.
    planEnd(lesson);
    return newTimes(lesson);
  }

  function editPodium(lesson: Lesson, { platform_user }: LessonEdit): object {
    if (platform_user === undefined) return {};
    const places = PODIUM_PLACES[platform_user];
    // Thrown before the size is stored: 4 gives 16 places, while 5 is past the end of the list.
    if (places === undefined) throw new Error('platform_user is 0 to 4');
    lesson.platform_user = platform_user;
    const room = roomOf(lesson, world.data.people);
    const online = access.onlineIds({ lesson, room });
    const there = onPodium(room);
    // Members who have left lose their places first.
    const present = there.filter(({ user_id }) => online.has(user_id));
    const absent = there.filter(({ user_id }) => !online.has(user_id));
    // With 6 places, 5 members present and 3 absent, the slice from 6 on holds the last two, both
    // absent. Somebody present goes down only when those present alone are too many.
    const tooMany = [...present, ...absent].slice(places);
    tooMany.forEach(goDown);
    // 2 tells the class that members had to leave the podium, 1 that all of them kept their
    // places.
    const isUpdateAutoPlatform = tooMany.length > 0 ? 2 : 1;
    return { isUpdatePlatformUser: 1, currentPlatformUser: platform_user, isUpdateAutoPlatform };
  }

  /** Ids of those who have got the role or lost it. */
  function editStaff(lesson: Lesson, role: RoleCode, unionids: string[] | undefined): string[] {
    // A missing list changes nothing, whereas an empty one takes the role from everybody who has
    // it.
    if (!unionids) return [];
    // Looked for before the list is touched, so an unknown id leaves the people of the lesson as
    // they were.
    const unknown = unionids.find((unionid) => !find(world.data.people, unionid));
    if (unknown) throw new Error(`There is no person ${unknown}`);
    const before = lesson.people.filter((entry) => entry.role === role).map(({ unionid }) => unionid);
    const others = lesson.people.filter((entry) => entry.role !== role);
    const staff = unionids.map((unionid) => ({ unionid, role }));
    lesson.people = isOwnRoleTeacher(role) ? [...staff, ...others] : [...others, ...staff];
    const gone = before.filter((unionid) => !unionids.includes(unionid));
    const fresh = unionids.filter((unionid) => !before.includes(unionid));
    // Somebody who loses the role has to leave an open room as well; without a room there is
    // nothing to delete.
    for (const unionid of gone) delete lesson.room?.members[memberId(lesson, unionid, role)];
    roomOf(lesson, world.data.people);
    // Those who keep the role are in neither list, so naming the same staff again gives no ids and
    // therefore no notice.
    return [...gone, ...fresh].map((unionid) => memberId(lesson, unionid, role));
  }

  return {
    lesson: (_method, edit: LessonEdit) => {
      const lesson = find(world.data.lessons, edit?.lesson_id);
      if (!lesson) throw new Error('lesson needs the lesson_id of a lesson');
      const teacher_ids = editStaff(lesson, 0, edit.teachers);
      const userIds = editStaff(lesson, 2, edit.assistants);
      // Times and podium are merged into one object, so an edit of both reaches the class as a
      // single notice.
      const changes = { ...editTimes(lesson, edit), ...editPodium(lesson, edit) };
      if (teacher_ids.length > 0) access.notice({ lesson }, { stateType: 'teacher', teacher_ids });
      if (userIds.length > 0) access.notice({ lesson }, { stateType: 'assistant_teacher', userIds });
      if (Object.keys(changes).length > 0) access.tellChanges(lesson, changes);
      return {};
    },
  };
}
