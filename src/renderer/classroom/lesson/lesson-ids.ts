import type { StoredLesson } from '../bridge/big-class-ipc';
import { usePersonalInfoModule } from '../store';

/** By these a command names the lesson, and which of its classes the page shows. */
export function lessonIds({ app_id, id }: Pick<StoredLesson, 'app_id' | 'id'>) {
  const { class_no } = usePersonalInfoModule().userInfo;
  return { app_id, lesson_id: id, ...(class_no !== undefined && { class_no }) };
}
