/*
 * Turns arrivals and departures into chat lines: teachers and assistants are told at once,
 * arriving students are gathered into a shared line, and departures are told one by one.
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
  // Holds the quoted names, so two students of the same name in one gathering are listed once.
  const arrived = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastId = 0;

  const tell = (...words: string[]) =>
    chat.commit('pushUserEnterTip', { text: words.join(' '), id: ++lastId });

  function tellArrivedStudents(): void {
    // Lets the next arrival start a new timer: `??=` below does nothing while an id is kept here.
    timer = undefined;
    tell(listed(arrived), t('c_enterClassroom2'));
    arrived.clear();
  }

  function tellArrival(member: Member): void {
    if (isTeacherMember(member)) tell(t('tutor'), t('c_enterClassroom2'));
    else if (isAssistantMember(member)) tell(t('ta'), quoted(member), t('c_enterClassroom2'));
    else {
      arrived.add(quoted(member));
      // The first arrival sets the moment, and later ones don't put it off: students who come at
      // 0, 0.5 and 1.9 s are told together at 2 s.
      timer ??= setTimeout(tellArrivedStudents, GATHERING_MS);
    }
  }

  function tellDeparture(member: Member): void {
    if (isTeacherMember(member)) tell(t('c_tutorLeavesClassroom'));
    else if (isAssistantMember(member)) tell(t('ta'), quoted(member), t('c_leavingClassroom'));
    else if (isStudentMember(member)) tell(quoted(member), t('c_leavingClassroom'));
  }

  onScopeDispose(() => clearTimeout(timer));
  return { tellArrival, tellDeparture };
}
