import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** Asks whether there are new lessons and lives, for the badges in the sidebar. */
export function useNewLesson() {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  return {
    async checkHasNewLessonPub(unionId: string | null): Promise<void> {
      try {
        const { check_push } = await services.lesson.checkHasNewLessonPub(unionId ?? '');
        store.changeHasNewLessonPub(Boolean(check_push));
      } catch (error) {
        ipc.consoleLog(error);
      }
    },
    async checkHasNewLessonBig(unionId: string | null): Promise<void> {
      try {
        const { has_new_lesson } = await services.lesson.checkHasNewLessonBig(unionId ?? '');
        store.changeHasNewLesson(Boolean(has_new_lesson));
      } catch (error) {
        ipc.consoleLog(error);
      }
    },
  };
}
