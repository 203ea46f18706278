import { parsedJson } from '@common/parsed-json';
import { bigClassIpc } from '../../bridge/big-class-ipc';

/* Side areas that a lesson opens again: each keeps the ids of the last lessons in which it was open. */

const STORAGE_KEY = 'opened_area';
const KEPT_LESSONS = 5;

export const currentLessonId = (): string => bigClassIpc.getLessonData().id;

export function toggleLesson(lessons: readonly string[]): string[] {
  const id = currentLessonId();
  return lessons.includes(id)
    ? lessons.filter((lesson) => lesson !== id)
    : [...lessons, id].slice(-KEPT_LESSONS);
}

export function saveOpenedAreas(studentList: readonly string[], discussion: readonly string[]): void {
  localStorage.setItem(STORAGE_KEY, JSON.stringify({ studentList, discussion }));
}

/** The members' list alone is opened again. */
export function readOpenedStudentList(): string[] {
  if (typeof localStorage === 'undefined') return [];
  const { studentList } = parsedJson<{ studentList: string[] }>(localStorage.getItem(STORAGE_KEY)) ?? {};
  return Array.isArray(studentList) ? studentList : [];
}
