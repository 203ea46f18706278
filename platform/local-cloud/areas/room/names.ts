import { isOwnRoleStudent, isStudentMember } from '@common/roles';
import { Refusal, type CloudServices, type Routes } from '../../contract';
import type { Member } from '../../world/room-model';
import type { Access, Caller } from './access';

const LONGEST_NAME = 32;

/** With this code the client shows the refusal's own text. */
const refusal = (zh: string, en: string) => new Refusal(7, { zh, en });

/** What people read: names that differ in blanks, invisible signs or capitals look the same. */
const readable = (name: string) =>
  name
    .normalize('NFKC')
    .replace(/[\s\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/gu, '')
    .toLowerCase();

const SIGNS = String.raw`[\p{P}\p{S}]*`;
const TITLE = '(?:老[师師]|教[师師]|[讲講][师師]|教授|[导導][师師]|助教|班主任|teacher|tutor|assistant)';
/** Titles at the beginning or at the end of a name, maybe in brackets: "【助教】李雷", "李雷老师". */
const TITLES = new RegExp(`^(?:${SIGNS}${TITLE})+${SIGNS}|(?:${SIGNS}${TITLE})+${SIGNS}$`, 'gu');

/** Of a readable name. A title alone is a name, too. */
const withoutTitle = (name: string) => name.replace(TITLES, '') || name;

/** New names of a class's members. */
export function nameRoutes({ world }: CloudServices, access: Access): Routes {
  /** In the class, and of the login. */
  const namesOf = ({ user_name, unionid }: Member) =>
    [user_name, world.data.people[unionid]?.nickname ?? ''].map(readable);

  /** Nobody passes for a teacher or an assistant, unless he bears the same name himself. */
  function checkIsOwn({ room, me }: Caller, nickname: string): void {
    const name = readable(nickname);
    if (namesOf(me).includes(name)) return;
    const staff = Object.values(room.members).filter((member) => !isStudentMember(member));
    if (staff.flatMap(namesOf).map(withoutTitle).includes(withoutTitle(name)))
      throw refusal('不能使用老师或助教的名字', 'This is the name of a teacher or an assistant');
  }

  return {
    'manage/qv.big_class.update_nickname_switch': (request) => {
      const caller = access.staff(request);
      const isOpen = request.text('switch') === '1' ? 1 : 0;
      caller.room.global_update_nickname = isOpen;
      access.notice(caller, { stateType: 'update_nickname_switch', global_update_nickname_switch: isOpen });
      return {};
    },

    'manage/qv.big_class.update_nickname': (request) => {
      const caller = access.caller(request);
      const member = access.target(caller, request.text('lesson_user_id'));
      const nickname = request.text('nickname').trim();
      if (!readable(nickname) || [...nickname].length > LONGEST_NAME)
        throw refusal('昵称长度为1-32个字符', 'Use 1 to 32 characters');
      if (isOwnRoleStudent(caller.role)) {
        if (!caller.room.global_update_nickname)
          throw refusal('老师暂未开放修改昵称', 'The teacher does not allow new names');
        checkIsOwn(caller, nickname);
      }
      member.user_name = nickname;
      access.notice(caller, {
        stateType: 'update_nickname',
        lesson_user_id: member.user_id,
        new_nickname: nickname,
      });
      return {};
    },
  };
}
