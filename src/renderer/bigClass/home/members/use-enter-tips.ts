/*
 * Writes lines into the chat about members who come and go. Teachers and assistants get theirs at
 * once; other arrivals gather in a map until a timer fires, and then share one line. Departures
 * are told one by one. Map and timer belong together: the line empties the map, and the end of the
 * scope stops the timer.
 */
import { onScopeDispose } from 'vue';
import { useStudentModule } from '@classroom/store';
import { isAssistantMember, isStudentMember, isTeacherMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { listed, t } from '@foundation/language';

/** Students who come within this time share a line. */
const GATHERING_MS = 2000;

type Member = Readonly<MemberRecord>;
const quoted = ({ user_name }: Member) => `“${user_name}”`;

/** Lines in the chat that say who came and who left. */
export function useEnterTips() {
  const chat = useStudentModule();
  /** User id → name. */
  const arrived = new Map<string, string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastId = 0;

  const tell = (userIds: string[], ...words: string[]) =>
    chat.commit('pushUserEnterTip', { text: words.join(' '), id: ++lastId, userIds });

  function tellArrivedStudents(): void {
    // Must be reset, or `??=` would keep the old handle and no later arrival would start a new
    // line.
    timer = undefined;
    // The ids come from the map, the names from a set: two students of the same name give two ids
    // but one name.
    tell([...arrived.keys()], listed(new Set(arrived.values())), t('c_enterClassroom2'));
    arrived.clear();
  }

  function tellArrival(member: Member): void {
    const ids = [member.user_id];
    if (isTeacherMember(member)) tell(ids, t('tutor'), t('c_enterClassroom2'));
    else if (isAssistantMember(member)) tell(ids, t('ta'), quoted(member), t('c_enterClassroom2'));
    else {
      arrived.set(member.user_id, quoted(member));
      // The first arrival starts the time and later ones don't extend it: students at 0, 1.5 and
      // 1.9 s share the line at 2 s.
      timer ??= setTimeout(tellArrivedStudents, GATHERING_MS);
    }
  }

  function tellDeparture(member: Member): void {
    const ids = [member.user_id];
    if (isTeacherMember(member)) tell(ids, t('c_tutorLeavesClassroom'));
    else if (isAssistantMember(member)) tell(ids, t('ta'), quoted(member), t('c_leavingClassroom'));
    else if (isStudentMember(member)) tell(ids, quoted(member), t('c_leavingClassroom'));
  }

  onScopeDispose(() => clearTimeout(timer));
  return { tellArrival, tellDeparture };
}
