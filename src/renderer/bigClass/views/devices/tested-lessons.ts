/**
 * Remembers in localStorage, oldest first, the lessons whose device test is done.
 */
const KEY = 'deviceTest';
const MOST_LESSONS = 29;
const FORGOTTEN_AT_ONCE = 5;

function testedLessons(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]');
    return Array.isArray(stored) ? stored.map(String) : [];
  } catch {
    return [];
  }
}

export const isLessonTested = (lessonId: string): boolean => testedLessons().includes(lessonId);

export function rememberTested(lessonId: string): void {
  const lessons = testedLessons();
  if (!lessons.includes(lessonId)) lessons.push(lessonId);
  // With the 30th id the five oldest go at once, which leaves 25.
  if (lessons.length > MOST_LESSONS) lessons.splice(0, FORGOTTEN_AT_ONCE);
  localStorage.setItem(KEY, JSON.stringify(lessons));
}
