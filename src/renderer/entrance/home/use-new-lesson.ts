import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** Asks whether there are new lessons and lives, for the badges in the sidebar. */
export function useNewLesson() {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const logFailure = (error: unknown) => ipc.consoleLog(error);
  return {
    checkHasNewLessonPub: () =>
      services.lesson
        .checkHasNewLessonPub(store.unionId ?? '')
        .then(({ check_push }) => store.changeHasNewLessonPub(Boolean(check_push)))
        .catch(logFailure),
    checkHasNewLessonBig: () =>
      services.lesson
        .checkHasNewLessonBig(store.unionId ?? '')
        .then(({ has_new_lesson }) => store.changeHasNewLesson(Boolean(has_new_lesson)))
        .catch(logFailure),
  };
}
