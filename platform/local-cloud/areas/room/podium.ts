import type { Fields, Routes } from '../../contract';
import type { Member } from '../../world/room-model';
import { badFields, plainRefusal } from '../support/refusals';
import { SEATS, type Seat, type Seats } from './seats';

const LONGEST_NAME = 32;

const onPodium = ({ room }: Seat): Member[] =>
  Object.values(room.members).filter((member) => member.on_platform && member.role !== 0);

function goUp(seat: Seat, member: Member): void {
  if (member.on_platform) return;
  member.platform_order = Math.max(0, ...onPodium(seat).map(({ platform_order }) => platform_order)) + 1;
  member.on_platform = 1;
  member.is_forbid_camera = 0;
  member.is_forbid_microphone = member.is_assistant ? 0 : seat.room.global_forbid_microphone;
}

function goDown(member: Member): void {
  Object.assign(member, { on_platform: 0, platform_order: 0, on_board: 0, drag_data: '' });
  Object.assign(member, { is_forbid_camera: 1, is_forbid_microphone: 1 });
}

function putOnBoard(member: Member, fields: Fields): void {
  const isUp = fields.state === '1';
  const isFree = isUp && fields.on_board_mode === '1';
  member.on_board = isUp ? 1 : 0;
  member.on_board_mode = isFree ? 1 : 0;
  member.drag_data = isFree && typeof fields.drag_data === 'string' ? fields.drag_data : '';
}

/** Podium, videos on the board, rewards and names. */
export function podiumRoutes(seats: Seats): Routes {
  /** The teacher has a place of his own, which nobody gets or takes. */
  function candidate(seat: Seat, userId: string): Member {
    const member = userId ? seats.target(seat, userId) : undefined;
    if (!member || member.role === 0) throw badFields('请选择一名学员', 'Choose a student');
    return member;
  }

  return {
    'manage/qv.big_class.student_platform.state': (request) => {
      const seat = seats.teach(request);
      const member = candidate(seat, request.text('user_id'));
      if (request.text('state') !== '1') {
        goDown(member);
      } else {
        const isFull = onPodium(seat).length >= SEATS[seat.lesson.platform_user]!;
        if (isFull && !member.on_platform)
          throw plainRefusal(
            '台上人数已满，请先选择一名成员下台',
            'The stage is full. Please choose one member to down stage',
          );
        goUp(seat, member);
      }
      return {};
    },

    'manage/qv.big_class.student_platform.one': (request) => {
      const seat = seats.teach(request);
      const before = candidate(seat, request.text('before_user_id'));
      const after = candidate(seat, request.text('after_user_id'));
      goDown(before);
      goUp(seat, after);
      return {};
    },

    'manage/qv.big_class.student_board.state_new': (request) => {
      putOnBoard(seats.target(seats.take(request), request.text('user_id')), request.fields);
      return {};
    },

    'manage/qv.big_class.student_board.batch_state': (request) => {
      const seat = seats.teach(request);
      const ids = request.text('user_ids').split(',').filter(Boolean);
      const members = ids.map((id) => seats.target(seat, id));
      for (const member of members) putOnBoard(member, { state: request.text('state') });
      return {};
    },

    'user/qv.big_class.user.reward': (request) => {
      const seat = seats.teach(request);
      const reward = request.number('reward', -1);
      const found = Object.values(seat.room.members).filter(
        (member) => member.real_user_id === request.text('real_user_id') && member.role !== 0,
      );
      if (!found.length || reward < 0) throw badFields('奖励对象或数量无效', 'No such member or number');
      for (const member of found) member.reward = reward;
      return {};
    },

    'manage/qv.big_class.update_nickname_switch': (request) => {
      const seat = seats.teach(request);
      const isOpen = request.text('switch') === '1' ? 1 : 0;
      seat.room.global_update_nickname = isOpen;
      seats.notice(seat, { stateType: 'update_nickname_switch', global_update_nickname_switch: isOpen });
      return {};
    },

    'manage/qv.big_class.update_nickname': (request) => {
      const seat = seats.take(request);
      const member = seats.target(seat, request.text('lesson_user_id'));
      const nickname = request.text('nickname').trim();
      const isEnglish = request.language === 'en';
      if (!nickname || nickname.length > LONGEST_NAME) {
        return { code: 7, msg: isEnglish ? 'Use 1 to 32 characters' : '昵称长度为1-32个字符' };
      }
      if (seat.role === 1 && !seat.room.global_update_nickname) {
        return { code: 7, msg: isEnglish ? 'The teacher does not allow new names' : '老师暂未开放修改昵称' };
      }
      member.user_name = nickname;
      seats.notice(seat, {
        stateType: 'update_nickname',
        lesson_user_id: member.user_id,
        new_nickname: nickname,
      });
      return {};
    },
  };
}
