import { useLoad } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** Asks whether there are new lessons and lives, for the badges in the sidebar. */
export function useNewLesson() {
  const { lesson } = useEntrance().services;
  const store = useEntranceStore();
  const { load: checkHasNewLessonPub } = useLoad(
    () => lesson.checkHasNewLessonPub(store.unionId ?? ''),
    ({ check_push }) => store.changeHasNewLessonPub(Boolean(check_push)),
  );
  const { load: checkHasNewLessonBig } = useLoad(
    () => lesson.checkHasNewLessonBig(store.unionId ?? ''),
    ({ has_new_lesson }) => store.changeHasNewLesson(Boolean(has_new_lesson)),
  );
  return { checkHasNewLessonPub, checkHasNewLessonBig };
}
