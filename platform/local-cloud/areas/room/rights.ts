/*
 * Changes and checks what students may do with camera, microphone, board and chat. The routes turn
 * their field into a flag and hand it to one shared function, which writes it to a single member
 * or to the students of the room. For the whole class it also sets a room-wide flag, which serves
 * those who come later. Opening a microphone has its own rules, shared by the route that changes
 * it and the one that merely asks.
 */
import type { Flag } from '@common/records';
import { isOwnRoleStaff, isStudentMember } from '@common/roles';
import type { CloudRequest, CloudServices, Refusal, Routes } from '../../contract';
import { changeRight } from '../../world/rights';
import type { Member, Right } from '../../world/room-model';
import { plainRefusal } from '../support/refusals';
import type { Caller, Access } from './access';

/**
 * Anything but 1 counts as 0, a missing field included.
 */
const flag = (request: CloudRequest, name: string): Flag => (request.number(name) === 1 ? 1 : 0);

const studentsOf = ({ room }: Pick<Caller, 'room'>): Member[] =>
  Object.values(room.members).filter(isStudentMember);

/** Why a student can't open his own microphone. */
function microphoneRefusal({ me, room }: Pick<Caller, 'me' | 'room'>): Refusal['text'] | undefined {
  // The podium comes first: a student who is off it in a muted class is told about the podium.
  if (!me.on_platform) return { zh: '上台后才能打开麦克风', en: 'You are not on the podium' };
  if (room.global_forbid_microphone)
    return { zh: '老师已开启全员静音', en: 'The teacher has muted the class' };
  return undefined;
}

/** Permissions for camera, microphone, board and chat. Clients notify each other; pages restore from here. */
export function rightRoutes({ world }: CloudServices, access: Access): Routes {
  /** One member, or with `is_all` the whole class and everybody who comes later. */
  function change(request: CloudRequest, right: Right, value: Flag, caller = access.caller(request)): Caller {
    if (flag(request, 'is_all')) {
      // Checked before the first student is touched, and needed here because the camera and
      // microphone routes also let students in.
      access.staff(request);
      for (const student of studentsOf(caller)) changeRight(student, right, value, world.now());
      if (right !== 'is_forbid_camera') {
        // For example, 'is_forbid_words' becomes 'global_forbid_words'. The camera has no such
        // flag for the room.
        const key = right.replace('is_', 'global_') as `global_forbid_${'words' | 'microphone' | 'board'}`;
        caller.room[key] = value;
      }
    } else {
      // The room-wide flag stays as it is, so one student can be an exception to a rule for all.
      changeRight(access.target(caller, request.text('user_id')), right, value, world.now());
    }
    return caller;
  }

  return {
    'manage/qv.big_class.student.camera': (request) => {
      change(request, 'is_forbid_camera', flag(request, 'is_forbid_camera'));
      return {};
    },
    'manage/qv.big_class.student.microphone': (request) => {
      const caller = access.caller(request);
      const value = flag(request, 'is_forbid_microphone');
      // Muting is not held back here, and staff skip the rules; a student who wants to open his
      // microphone must meet them.
      const refusal = value || isOwnRoleStaff(caller.role) ? undefined : microphoneRefusal(caller);
      if (refusal) throw plainRefusal(refusal.zh, refusal.en);
      change(request, 'is_forbid_microphone', value, caller);
      return {};
    },
    'manage/qv.big_class.student.board': (request) => {
      // `access.staff` runs while the arguments are being built, so a student is turned away
      // before anything changes, even for his own board.
      change(request, 'is_forbid_board', flag(request, 'is_forbid_board'), access.staff(request));
      return {};
    },
    'manage/qv.big_class.student.forbid_words': (request) => {
      // The field in the request is singular, unlike the right it sets.
      change(request, 'is_forbid_words', flag(request, 'is_forbid_word'), access.staff(request));
      return {};
    },
    'manage/qv.big_class.check_auth': (request) => {
      const caller = access.caller(request);
      const member = access.target(caller, request.text('user_id'));
      if (isOwnRoleStaff(caller.role) || !flag(request, 'is_open')) return { operation_flag: 1, msg: '' };
      // The rules are applied to the member asked about, so his podium place counts and not the
      // caller's.
      const refusal = microphoneRefusal({ ...caller, me: member });
      if (refusal) return { operation_flag: 0, msg: refusal[request.language] };
      return { operation_flag: 1, msg: '' };
    },
  };
}
