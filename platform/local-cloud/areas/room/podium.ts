/*
 * Moves students and assistants on and off the podium, puts videos on the board and counts
 * rewards. Routes resolve the caller and the member through `access`, then change the member
 * records in the caller's room in place. A podium place is the pair `on_platform` and
 * `platform_order`, which the helpers for going up and down set together; the sorted podium list
 * and the choice of whom to displace rest on it. Teachers are left out of that list, so they take
 * none of the counted places.
 */
import { isOwnRoleStudent, isTeacherMember } from '@common/roles';
import type { Fields, Routes } from '../../contract';
import type { Member, Room } from '../../world/room-model';
import { badFields, noRight, plainRefusal } from '../support/refusals';
import { PODIUM_PLACES, type Caller, type Access } from './access';

/** Members on the podium, in the order in which they entered it. */
export const onPodium = ({ members }: Pick<Room, 'members'>): Member[] =>
  Object.values(members)
    .filter((member) => member.on_platform && !isTeacherMember(member))
    .sort((one, other) => one.platform_order - other.platform_order);

/**
 * Going up twice changes nothing: the early return keeps the member's place in the order and his
 * device flags.
 */
function goUp(caller: Caller, member: Member): void {
  if (member.on_platform) return;
  // The newcomer gets one more than the highest number in use: after 1, 2 and 4 he gets 5. The
  // extra 0 covers an empty podium, where Math.max without arguments would give -Infinity, so the
  // first one gets 1.
  member.platform_order =
    Math.max(0, ...onPodium(caller.room).map(({ platform_order }) => platform_order)) + 1;
  member.on_platform = 1;
  member.is_forbid_camera = 0;
  // An assistant comes up with an open microphone even while the class is muted; a student takes
  // over the class-wide setting.
  member.is_forbid_microphone = member.is_assistant ? 0 : caller.room.global_forbid_microphone;
}

export function goDown(member: Member): void {
  Object.assign(member, { on_platform: 0, platform_order: 0, on_board: 0, drag_data: '' });
  Object.assign(member, { is_forbid_camera: 1, is_forbid_microphone: 1 });
}

/**
 * Mode and drag data count only for a video that is up and free. State '1' with mode '1' keeps the
 * drag data; state '1' alone gives mode 0 and empty drag data, and another state clears all three.
 */
function putOnBoard(member: Member, fields: Fields): void {
  const isUp = fields.state === '1';
  const isFree = isUp && fields.on_board_mode === '1';
  member.on_board = isUp ? 1 : 0;
  member.on_board_mode = isFree ? 1 : 0;
  member.drag_data = isFree && typeof fields.drag_data === 'string' ? fields.drag_data : '';
}

/** Podium, videos on the board and rewards. */
export function podiumRoutes(access: Access): Routes {
  /** The teacher's place is fixed, so only students and assistants can be moved. */
  function candidate(caller: Caller, userId: string): Member {
    const member = userId ? access.target(caller, userId) : undefined;
    if (!member || isTeacherMember(member)) throw badFields('请选择一名学员', 'Choose a student');
    return member;
  }

  /** A member who has left the class keeps his place until another needs it. */
  function takePlace(caller: Caller, member: Member): void {
    const there = onPodium(caller.room);
    // Somebody who is already up needs no further place, so a full podium doesn't refuse him.
    if (!member.on_platform && there.length >= PODIUM_PLACES[caller.lesson.platform_user]!) {
      const online = access.onlineIds(caller);
      // The list is in order of entering, so the absent member who went up first loses his place.
      const absent = there.find(({ user_id }) => !online.has(user_id));
      if (!absent)
        throw plainRefusal(
          '台上人数已满，请先选择一名成员下台',
          'The stage is full. Please choose one member to down stage',
        );
      goDown(absent);
    }
    goUp(caller, member);
  }

  return {
    'manage/qv.big_class.student_platform.state': (request) => {
      const caller = access.staff(request);
      const member = candidate(caller, request.text('user_id'));
      if (request.text('state') === '1') takePlace(caller, member);
      else goDown(member);
      return {};
    },

    'manage/qv.big_class.student_platform.one': (request) => {
      const caller = access.staff(request);
      // Both members are looked up before either is moved, so a wrong second id leaves the first
      // one in his place.
      const before = candidate(caller, request.text('before_user_id'));
      const after = candidate(caller, request.text('after_user_id'));
      goDown(before);
      // Somebody else may have given the place away already.
      takePlace(caller, after);
      return {};
    },

    'manage/qv.big_class.student_board.state_new': (request) => {
      const caller = access.caller(request);
      const member = access.target(caller, request.text('user_id'));
      // A student's video would cover the board of everybody who enters from now on.
      if (request.text('state') === '1' && isOwnRoleStudent(caller.role)) throw noRight();
      // Two commands may have crossed: a member off the podium has no picture to show.
      if (request.text('state') === '1' && !isTeacherMember(member) && !member.on_platform) {
        throw plainRefusal('学员已不在台上', 'The student is not on stage any more');
      }
      putOnBoard(member, request.fields);
      return {};
    },

    'manage/qv.big_class.student_board.batch_state': (request) => {
      const caller = access.staff(request);
      // Empty parts are dropped: 'a,,b' gives two ids and an empty field gives none.
      const ids = request.text('user_ids').split(',').filter(Boolean);
      const members = ids.map((id) => access.target(caller, id));
      // Just the state is handed on, so these videos go up in mode 0 with no drag data of their
      // own.
      for (const member of members) putOnBoard(member, { state: request.text('state') });
      return {};
    },

    'user/qv.big_class.user.reward': (request) => {
      const caller = access.staff(request);
      // A missing number becomes -1 and is refused below with the other negative ones.
      const reward = request.number('reward', -1);
      const found = Object.values(caller.room.members).filter(
        (member) => member.real_user_id === request.text('real_user_id') && !isTeacherMember(member),
      );
      if (!found.length || reward < 0) throw badFields('奖励对象或数量无效', 'No such member or number');
      const difference = request.number('difference');
      // Ids of changes already counted are kept with the room, so a request that is sent again is
      // recognised.
      const changes = (caller.room.rewardChanges ??= []);
      const id = request.text('change_id');
      const isKnown = changes.includes(id);
      if (id && !isKnown) changes.push(id);
      for (const member of found) {
        // Two may reward at the same moment, and neither total counts the other's.
        if (!id) member.reward = reward;
        else if (!isKnown) member.reward = Math.max(0, member.reward + difference);
        // Read after the change: a repeated request adds nothing but still announces the current
        // total.
        const { user_id: userId, reward: total } = member;
        access.notice(caller, { stateType: 'reward', userId, reward: total, changeId: id });
      }
      return {};
    },
  };
}
