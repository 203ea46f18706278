import type { StaffEntry } from '@common/records';

/** Everybody who teaches a lesson, each with the text key of the role: the user first, then lecturers. */
export function staffOf(teachers: readonly StaffEntry[], assistants: readonly StaffEntry[], userId = '') {
  const isOther = ({ person }: { person: StaffEntry }) => Number(person.real_user_id !== userId);
  return [
    ...teachers.map((person) => ({ person, role: 'tutor' as const })),
    ...assistants.map((person) => ({ person, role: 'ta' as const })),
  ].sort((one, other) => isOther(one) - isOther(other));
}
