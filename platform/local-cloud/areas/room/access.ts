import type { MemberRecord, RoleCode } from '@common/records';
import { isOwnRoleStudent, RoleConstants } from '@common/roles';
import type { CloudRequest, CloudServices } from '../../contract';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { isOpenTo } from '../../hubs/rights/may-enter';
import { secondsUntil, timeText } from '../../world/clock';
import type { Lesson } from '../../world/model';
import { memberId, roomOf } from '../../world/open-room';
import type { Member, Room } from '../../world/room-model';
import { ownLesson } from '../support/lesson-records';
import { noRight, notThere, plainRefusal } from '../support/refusals';
import { find } from '../../world/find';

/** Podium sizes by `platform_user`. */
export const PODIUM_PLACES = [1, 6, 8, 12, 16];

/** The own role of a member of the list. */
export function roleOf({ role, is_assistant }: Pick<Member, 'role' | 'is_assistant'>): RoleCode {
  return is_assistant ? RoleConstants.ASSISTANT : role;
}

/** Wire format of a member: without the server's own fields. */
export function memberRecord(member: Member): MemberRecord {
  const { unionid: _unionid, drag_data: _dragData, forbidden_at: _times, ...record } = member;
  return record;
}

export const classNumber = ({ class_no = 0 }: Lesson): number => class_no;

/** For `tellChanges`. */
export const newTimes = ({ stop_at }: Lesson) => ({ isUpdateStartTime: 1, stopTime: timeText(stop_at) });

export interface Caller {
  lesson: Lesson;
  room: Room;
  me: Member;
  role: RoleCode;
}

/** Identifies the calling member and checks permissions: routes get the room of a class only here. */
export function createAccess({ world, messenger }: CloudServices) {
  /** For pages that ask which class this is; all others know it. */
  function newcomer(request: CloudRequest): Caller {
    const { lesson, roles } = ownLesson(world, request);
    if (!isOpenTo(world, lesson, request.unionid()))
      throw noRight(
        '开课前30分钟内可进入教室',
        'Cannot enter the classroom over 30 minutes before the course time',
      );
    // Somebody with two roles stores the chosen one just before the room opens.
    const role = roles.find((own) => String(own) === request.query.role) ?? roles[0]!;
    const room = roomOf(lesson, world.data.people);
    return { lesson, room, role, me: room.members[memberId(lesson, request.unionid(), role)]! };
  }

  function caller(request: CloudRequest): Caller {
    const asking = newcomer(request);
    // A computer that has slept until the next class tells what was meant for the last one.
    if (request.number('class_no', classNumber(asking.lesson)) !== classNumber(asking.lesson))
      throw plainRefusal('本节课已结束', 'This class is over');
    return asking;
  }

  function notice({ lesson }: Pick<Caller, 'lesson'>, field: object): void {
    messenger.notice(BIG_CLASS_APP_ID, lesson.room_id, JSON.stringify(field));
  }

  return {
    newcomer,
    caller,
    /** Teacher and assistants only. */
    staff(request: CloudRequest): Caller {
      const asking = caller(request);
      if (isOwnRoleStudent(asking.role))
        throw noRight('只有老师和助教可以操作', 'Only teachers and assistants may do this');
      return asking;
    },
    /** The member whom a request is about: everybody themselves, the teaching side anybody. */
    target({ room, me, role }: Caller, userId: string): Member {
      const member = find(room.members, userId || me.user_id);
      if (!member) throw notThere('成员不存在', 'There is no such member');
      if (member !== me && isOwnRoleStudent(role)) throw noRight();
      return member;
    },
    /** Online by the page's first request or by an IM connection. */
    onlineIds({ lesson, room }: Pick<Caller, 'lesson' | 'room'>): Set<string> {
      const ids = messenger.onlineUsers(BIG_CLASS_APP_ID, lesson.room_id).filter((id) => id in room.members);
      for (const { user_id, is_online } of Object.values(room.members)) if (is_online) ids.push(user_id);
      return new Set(ids);
    },
    notice,
    /** What has changed about the lesson itself. */
    tellChanges(lesson: Lesson, changes: object): void {
      const [beforeTime, endTime] = [lesson.start_at, lesson.stop_at].map((time) =>
        secondsUntil(time, world.now()),
      );
      notice({ lesson }, { stateType: 'platform_user', beforeTime, endTime, ...changes });
    },
  };
}

export type Access = ReturnType<typeof createAccess>;
