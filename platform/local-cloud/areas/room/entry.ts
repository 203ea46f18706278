/*
 * Answers what the classroom page asks when it opens: who the caller is, how the class stands, who
 * is in it and which features are on. initialize notes the caller's arrival and then describes
 * him, his teacher and the times; userList gives the members together with podium and board. Much
 * of it reads the room that the other routes change. Signatures for the messaging service are made
 * here, for the caller and for the local recorder.
 */
import { isOwnRoleStaff, isTeacherMember } from '@common/roles';
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { channelId, recordingRoomId } from '../../recording/ids';
import { secondsUntil, timeText } from '../../world/clock';
import { recorderId } from '../../world/open-room';
import type { Member } from '../../world/room-model';
import { memberRecord, classNumber, type Access, type Caller } from './access';
import { onPodium } from './podium';
import type { Presence } from './presence';

/** Clients show these only where the operator has them switched on. */
const OPEN_FEATURES = ['is_member_list_export', 'is_hidden_video'];

/** Requests of the classroom page when it opens. */
export function entryRoutes(services: CloudServices, access: Access, presence: Presence): Routes {
  const { world, signatures } = services;

  // Changes the member before initialize builds its answer, so that selfRecord already shows him
  // as entered.
  function appear({ lesson, me, role }: Caller, terminal: number): void {
    // A class can be running with nobody noted as its beginner; the first of the staff to open the
    // page then counts, and goesOn in the class end depends on it.
    if (lesson.state === 1 && isOwnRoleStaff(role)) lesson.begun_by ||= me.user_id;
    // Whoever looks at the replay is in no class.
    if (lesson.state !== 2) presence.appear(lesson, me);
    me.enter_state = 1;
    // Anything but 2 is stored as 1, so an odd value from a client never reaches the member's
    // record.
    me.terminal_type = terminal === 2 ? 2 : 1;
    // The list holds the unionids of people with unseen lessons; opening a class takes this person
    // off it.
    world.data.unseen.lessons = world.data.unseen.lessons.filter((unionid) => unionid !== me.unionid);
  }

  // The caller's own view: his member record, the state of the lesson and the switches of the
  // room. class_no tells one holding of the lesson from the next, and the signature fits only this
  // user_id.
  function selfRecord({ lesson, room, me, role }: Caller) {
    return {
      ...memberRecord(me),
      role,
      lesson_state: lesson.state,
      class_no: classNumber(lesson),
      SDKAPPID: Number(BIG_CLASS_APP_ID),
      sign: signatures.sign(BIG_CLASS_APP_ID, me.user_id),
      current_time: timeText(world.now()),
      actual_start_time: lesson.actual_start_at ? timeText(lesson.actual_start_at) : '',
      stop_time: timeText(lesson.stop_at),
      global_forbid_words: room.global_forbid_words,
      global_forbid_microphone: room.global_forbid_microphone,
      global_forbid_board: room.global_forbid_board,
      is_hidden_video: room.is_hidden_video,
      is_open_assistant_start: lesson.is_open_assistant_start,
      global_update_nickname: room.global_update_nickname,
    };
  }

  function initialize(request: CloudRequest) {
    // Unlike the other handlers, which use caller or staff, this one goes through newcomer, as the
    // page calls it on opening.
    const caller = access.newcomer(request);
    appear(caller, request.number('terminal_type', 1));
    // The first teacher among the members; a room without one answers with an empty object.
    const teacher = Object.values(caller.room.members).find(isTeacherMember);
    return {
      can_record: true,
      before_time: secondsUntil(caller.lesson.start_at, world.now()),
      end_time: secondsUntil(caller.lesson.stop_at, world.now()),
      live_type: caller.lesson.live_type ?? 0,
      teacher: teacher ? memberRecord(teacher) : {},
      self: selfRecord(caller),
    };
  }

  // user_data describes all members, present or not, with is_online as 1 or 0. The id lists beside
  // it only point into it, so a client looks up names and switches there.
  function userList(request: CloudRequest) {
    const caller = access.caller(request);
    const online = access.onlineIds(caller);
    const members = Object.values(caller.room.members);
    const ids = (list: Member[]) => list.map(({ user_id }) => user_id);
    // Used twice below, so that the ids and the details of the board always name the same members.
    const onBoard = members.filter((member) => member.on_board);
    return {
      user_data: Object.fromEntries(
        members.map((member) => [
          member.user_id,
          { ...memberRecord(member), is_online: online.has(member.user_id) ? 1 : 0 },
        ]),
      ),
      online_user_ids: ids(
        members.filter((member) => !isTeacherMember(member) && online.has(member.user_id)),
      ),
      online_teacher_ids: ids(members.filter(isTeacherMember)),
      // The podium is for students and assistants; the teacher has a place of his own.
      platform_user_ids: ids(onPodium(caller.room)),
      board_user_ids: ids(onBoard),
      on_board_detail: Object.fromEntries(
        onBoard.map(({ user_id, on_board_mode, drag_data }) => [
          user_id,
          { on_board_mode, drag_data: drag_data || '{}' },
        ]),
      ),
    };
  }

  // For lists that are answered as empty whatever the class holds; userList carries the real
  // members.
  const emptyList = () => ({ list: [] });

  // flush runs the same function as initialize, so it also marks the caller as present again.
  return {
    'base/qv.big_class.initialize': initialize,
    'course/qv.big_class.lesson.flush': initialize,
    'user/qv.big_class.user.list': userList,
    'user/qv.big_class.user.online_num': (request) => {
      // Spread into an array because the ids come as a set; the number and the list are from the
      // same moment.
      const list = [...access.onlineIds(access.caller(request))];
      return { online_user_num: list.length, list, online_gray: 0 };
    },
    'course/qv.big_class.lesson.get_platform_user': (request) => ({
      platform_user: access.caller(request).lesson.platform_user,
    }),
    'base/qv.big_class.get_conf': (request) => {
      // Names that are not in OPEN_FEATURES are left out: asking for is_hidden_video and "x" gives
      // only is_hidden_video, with state 1.
      const asked = request.list('biz_key_set');
      return Object.fromEntries(
        OPEN_FEATURES.filter((name) => asked.includes(name)).map((name) => [name, { state: 1 }]),
      );
    },
    'base/qv.big_class.skin_module': () => ({ title_bg: '', video_bg: '', main_bg: '' }),
    'manage/qv.big_class.lesson.can_use_local_record': () => ({ can_use_local_record: 1 }),
    'base/qv.big_class.local_user_sign': (request) => {
      // Staff only: the answer holds a signature for another user than the caller.
      const { lesson } = access.staff(request);
      // The recorder enters under an id of its own, and the signature below must be made for that
      // same id.
      const userId = recorderId(lesson);
      return {
        user_id: userId,
        user_sign: signatures.sign(BIG_CLASS_APP_ID, userId),
        sdk_app_id: BIG_CLASS_APP_ID,
        record_room_id: recordingRoomId(lesson),
        channel_id: channelId(lesson),
        room_id: lesson.room_id,
      };
    },
    'user/qv.big_class.online.list': emptyList,
    'user/qv.big_class.student_platform.list': emptyList,
    'user/qv.big_class.student_board.list': emptyList,
    'other/qv.big_class.other.is_auto_record': () => ({ is_auto_record: 0 }),
  };
}
