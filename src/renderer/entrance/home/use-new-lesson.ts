import { useLoad } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** Asks whether there are new lessons and lives, for the badges in the sidebar. */
export function useNewLesson() {
  const { lesson } = useEntrance().services;
  const store = useEntranceStore();
  const { load: checkHasNewLessonPub } = useLoad(
    () => lesson.checkHasNewLessonPub(store.unionId ?? ''),
    (answer) => store.changeHasNewLessonPub(Boolean(answer?.check_push)),
  );
  const { load: checkHasNewLessonBig } = useLoad(
    () => lesson.checkHasNewLessonBig(store.unionId ?? ''),
    (answer) => store.changeHasNewLesson(Boolean(answer?.has_new_lesson)),
  );
  return { checkHasNewLessonPub, checkHasNewLessonBig };
}
