import type { LessonRecord } from '@common/records';
import { isOwnRoleStudent, isOwnRoleTeacher, LessonStates } from '@foundation/constants';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isWithinHalfHour } from '@foundation/utilities';
import type { LessonService } from '../../services/lesson-service';

/** The reason why a user can't enter, with its text. */
export interface Refusal {
  text: string;
  kind: 'info' | 'success' | 'error';
}

/**
 * The lesson with its replay, which may have been made since the list was loaded. Where lessons are held anew, the
 * replay belongs to another record of the same time by then.
 */
export async function withReplay<Lesson extends LessonRecord>(
  lesson: Lesson,
  service: Pick<LessonService, 'getLessonCalendar'>,
): Promise<Lesson> {
  const { class_id, title, start_time, lesson_state, is_close_loop } = lesson;
  const isSame = (listed: LessonRecord) =>
    listed.start_time === start_time &&
    (listed.id === lesson.id || (listed.class_id === class_id && listed.title === title));
  if (lesson_state !== LessonStates.AFTER_CLASS || is_close_loop) return lesson;
  const day = start_time.slice(0, 10);
  const days = await service.getLessonCalendar(day, day).catch(() => undefined);
  const found = days?.[day]?.find(isSame);
  if (!found) return lesson;
  const { id, lesson_id, room_id } = found;
  return { ...lesson, id, lesson_id, room_id, play_url: found.play_url || lesson.play_url };
}

/** Looks whether the lesson can be entered in the record's role; gives nothing when it can. */
export async function refusalOf(
  lesson: LessonRecord,
  service: Pick<LessonService, 'queryArrear' | 'getLessonDetail'>,
): Promise<Refusal | undefined> {
  const { id, class_id, app_id, role } = lesson;
  if (lesson.lesson_state === LessonStates.AFTER_CLASS) {
    if (lesson.is_close_loop) return { text: t('noReplay'), kind: 'info' };
    if (!lesson.play_url) return { text: t('replayGenerated'), kind: 'success' };
  } else if (isOwnRoleTeacher(role)) {
    const answer = await service.queryArrear(app_id);
    if (answer !== 1) return { text: answer, kind: 'error' };
  }
  if (!isOwnRoleStudent(role)) return undefined;
  try {
    const { before_time } = await service.getLessonDetail(id, class_id, role);
    return isWithinHalfHour(before_time) ? undefined : { text: t('c_beforeCourseMsg'), kind: 'error' };
  } catch (error) {
    return { text: failureText(error), kind: 'error' };
  }
}
