import { defineStore } from 'pinia';
import { LessonStates } from '@foundation/constants';
import type { CoursewareInUse } from '../records';
import { isOwn } from './identity';
import { useMulTeachersModule } from './mul-teachers';

interface RootState {
  lessonState: number;
  coursewareListUsing: CoursewareInUse[];
  selectedFileId: string | null;
  /** An enterprise live: other words, other tools. */
  isDaviv: boolean;
  /** The shop is an enterprise's. */
  isEnterprise: boolean;
  /** The teacher has been told that the processor is overloaded. */
  overCpuState: boolean;
}

/** State of the live as a whole. Plain fields are written where they change; what has a rule is an action. */
export const usePublicClassStore = defineStore('publicClass', {
  state: (): RootState => ({
    lessonState: LessonStates.BEFORE_CLASS,
    coursewareListUsing: [],
    selectedFileId: null,
    isDaviv: false,
    isEnterprise: true,
    overCpuState: false,
  }),
  getters: {
    beforeClass: (state) => state.lessonState === LessonStates.BEFORE_CLASS,
    inClass: (state) => state.lessonState === LessonStates.IN_CLASS,
    afterClass: (state) => state.lessonState === LessonStates.AFTER_CLASS,
    /** The first one while nothing is selected or the selected one has gone. */
    coursewareSelected: (state) =>
      state.coursewareListUsing.find(({ file_id }) => file_id === state.selectedFileId) ??
      state.coursewareListUsing[0],
    coursewareUsingIds: (state) => state.coursewareListUsing.map(({ file_id }) => file_id),
    /** The document that a teacher shows. */
    coursewareActive: (state) =>
      state.coursewareListUsing.find(
        ({ active_user_id }) => active_user_id && useMulTeachersModule().isStillShowing(active_user_id),
      ),
    useCourseIsMe(): boolean {
      return this.coursewareActive !== undefined && isOwn(this.coursewareActive.active_user_id);
    },
  },
  actions: {
    syncUsingCourseware(list: CoursewareInUse[] = []) {
      this.coursewareListUsing = list;
      this.selectedFileId = this.coursewareSelected?.file_id ?? null;
    },
  },
});
