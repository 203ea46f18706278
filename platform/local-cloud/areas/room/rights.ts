import type { Flag } from '@common/records';
import type { CloudRequest, Routes } from '../../contract';
import type { Member } from '../../world/room-model';
import type { Caller, Access } from './access';

type Right = 'is_forbid_camera' | 'is_forbid_microphone' | 'is_forbid_board' | 'is_forbid_words';

const flag = (request: CloudRequest, name: string): Flag => (request.number(name) === 1 ? 1 : 0);

export const studentsOf = ({ room }: Pick<Caller, 'room'>): Member[] =>
  Object.values(room.members).filter((member) => member.role === 1 && !member.is_assistant);

/** Permissions for camera, microphone, board and chat. Clients notify each other; pages restore from here. */
export function rightRoutes(access: Access): Routes {
  /** One member, or with `is_all` the whole class and everybody who comes later. */
  function change(request: CloudRequest, right: Right, value: Flag, caller = access.caller(request)): Caller {
    if (flag(request, 'is_all')) {
      access.staff(request);
      for (const student of studentsOf(caller)) student[right] = value;
      if (right !== 'is_forbid_camera') {
        const key = right.replace('is_', 'global_') as `global_forbid_${'words' | 'microphone' | 'board'}`;
        caller.room[key] = value;
      }
    } else {
      access.target(caller, request.text('user_id'))[right] = value;
    }
    return caller;
  }

  return {
    'manage/qv.big_class.student.camera': (request) => {
      change(request, 'is_forbid_camera', flag(request, 'is_forbid_camera'));
      return {};
    },
    'manage/qv.big_class.student.microphone': (request) => {
      change(request, 'is_forbid_microphone', flag(request, 'is_forbid_microphone'));
      return {};
    },
    'manage/qv.big_class.student.board': (request) => {
      change(request, 'is_forbid_board', flag(request, 'is_forbid_board'), access.staff(request));
      return {};
    },
    'manage/qv.big_class.student.forbid_words': (request) => {
      change(request, 'is_forbid_words', flag(request, 'is_forbid_word'), access.staff(request));
      return {};
    },
    'manage/qv.big_class.check_auth': (request) => {
      const caller = access.caller(request);
      const member = access.target(caller, request.text('user_id'));
      if (caller.role !== 1 || !flag(request, 'is_open')) return { operation_flag: 1, msg: '' };
      const isEnglish = request.language === 'en';
      if (!member.on_platform) {
        return { operation_flag: 0, msg: isEnglish ? 'You are not on the podium' : '上台后才能打开麦克风' };
      }
      if (caller.room.global_forbid_microphone) {
        return {
          operation_flag: 0,
          msg: isEnglish ? 'The teacher has muted the class' : '老师已开启全员静音',
        };
      }
      return { operation_flag: 1, msg: '' };
    },
  };
}
