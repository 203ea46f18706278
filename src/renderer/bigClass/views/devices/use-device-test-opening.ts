import { watch } from 'vue';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { useClassroom } from '../../page';
import { isLessonTested } from './tested-lessons';

/** The device test opens by itself once a lesson; for newcomers when their tour is over. */
export function useDeviceTestOpening(): void {
  const { lessonId } = useClassroom().services.lesson.getLessonData('lessonId');
  const root = useRootStore();
  const self = usePersonalInfoModule();

  function open(): void {
    if (!root.afterClass) root.commit('IS_SHOW_DEVICE_TEST', true);
  }

  if (self.getGuidanceStatus && !isLessonTested(lessonId)) open();
  watch(
    () => self.getGuidanceShow,
    (isTouring) => isTouring || open(),
  );
}
