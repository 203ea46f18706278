/*
 * Gives back a function that warns a teacher once per lesson, when `interactiveStage` holds and a
 * student is online. The ids of the lessons already told are kept in `localStorage`, so a reload
 * doesn't bring the warning again.
 */
import { useOperateAuthModule, usePersonalInfoModule, useRootStore } from '@classroom/store';
import { parsedJson } from '@common/parsed-json';
import { isOwnRoleTeacher } from '@foundation/constants';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';

const STORAGE_KEY = 'interactive';
const MOST_LESSONS = 30;
const DROPPED_LESSONS = 5;

/** Tells a teacher once a lesson that students are here before the class: they see and hear him already. */
export function usePushStreamTip(): () => void {
  const { services } = useClassroom();

  return function _setPushStreamTip(): void {
    const hasStudents = useOperateAuthModule().getStudentOnlineList.length > 0;
    const isTeacher = isOwnRoleTeacher(usePersonalInfoModule().role);
    if (!useRootStore().interactiveStage || !isTeacher || !hasStudents) return;
    const lessons = toldLessons();
    const { lessonId } = services.lesson.getLessonData('lessonId');
    if (lessons.includes(lessonId)) return;
    toast.warning(t('c_studentEnteredVideoSharingStarted'));
    lessons.push(lessonId);
    // Keeps the stored list short: the 30th id pushes out the 5 oldest, which leaves 25 with the
    // present lesson at the end.
    if (lessons.length >= MOST_LESSONS) lessons.splice(0, DROPPED_LESSONS);
    localStorage.setItem(STORAGE_KEY, JSON.stringify(lessons));
  };
}

function toldLessons(): string[] {
  const stored = parsedJson(localStorage.getItem(STORAGE_KEY));
  // If nothing usable is stored, no lesson counts as told, and the next warning writes a proper
  // list.
  return Array.isArray(stored) ? stored : [];
}
