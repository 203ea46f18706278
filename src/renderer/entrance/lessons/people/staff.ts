import type { StaffEntry } from '@common/records';

/** Everybody who teaches a lesson, lecturers first, each with the text key of the role. */
export const staffOf = (teachers: readonly StaffEntry[], assistants: readonly StaffEntry[]) => [
  ...teachers.map((person) => ({ person, role: 'tutor' as const })),
  ...assistants.map((person) => ({ person, role: 'ta' as const })),
];
