/*
 * Holds the state of the lesson that the other modules share: its stage, its times, the places on
 * the podium and a few flags of the window. Pages read it through getters and write by commits,
 * nearly all of which just replace one field. Its commits travel without a module path before
 * their name, and sub-windows hear only of the stage and of created windows.
 */
import type { SubWindowName } from '@common/pages';
import { LessonStates, type LessonState } from '@foundation/constants/lessons';
import { defineSharedStore, ROOT_PATH, setter } from './define-shared-store';

/** The lesson as a whole. */
export const useRootStore = defineSharedStore(ROOT_PATH, {
  state: () => ({
    /** "" until the lesson's data are there. */
    lessonState: '' as LessonState | '',
    isShowDeviceTest: false,
    isShowBeauty: false,
    isOpenScreenCapture: false,
    isCaptureWindow: false,
    isAutoPlatform: false,
    /** Places on the podium. */
    platformNum: 1,
    /** Seconds until the planned start. */
    beforeTime: 0,
    /** Seconds from the planned start to the planned end; from now, once the start has passed. */
    endTime: 0,
    classOverDialogState: false,
    subWinCreated: [] as SubWindowName[],
    canRecord: true,
  }),
  getters: {
    getIsShowDeviceTest: (state) => state.isShowDeviceTest,
    getIsCaptureWindow: (state) => state.isCaptureWindow,
    getIsShowBeauty: (state) => state.isShowBeauty,
    getIsOpenScreenCapture: (state) => state.isOpenScreenCapture,
    getEndTime: (state) => state.endTime,
    getPlatformNum: (state) => state.platformNum,
    getBeforeTime: (state) => state.beforeTime,
    getClassOverDialogState: (state) => state.classOverDialogState,
    getSubWinCreated: (state) => state.subWinCreated,
    getCanRecord: (state) => state.canRecord,
    // While `lessonState` is still "", this and the three getters below are all false, so "not
    // before class" doesn't mean that the class has begun.
    beforeClass: (state) => state.lessonState === LessonStates.BEFORE_CLASS,
    inClass: (state) => state.lessonState === LessonStates.IN_CLASS,
    afterClass: (state) => state.lessonState === LessonStates.AFTER_CLASS,
    interactiveStage: (state) => state.lessonState === LessonStates.INTERACTIVE_STAGE,
  },
  commits: {
    setCaptureWindow: setter('isCaptureWindow'),
    setPlatformNum: setter('platformNum'),
    setLessonState: setter('lessonState'),
    IS_SHOW_DEVICE_TEST: setter('isShowDeviceTest'),
    IS_SHOW_BEAUTY: setter('isShowBeauty'),
    setScreenCapture: setter('isOpenScreenCapture'),
    setBeforeTime: setter('beforeTime'),
    setEndTime: setter('endTime'),
    /** As the server gives them: both count from now. */
    setPlannedEnd(state, { toStart, toEnd }: { toStart: number; toEnd: number }) {
      // Before the start, 600 and 3300 give 2700, the planned length. Once the start has passed,
      // -60 and 2640 give 2640, the time that is left. An end that has passed stays zero or
      // negative.
      state.endTime = toStart > 0 && toEnd > 0 ? toEnd - toStart : toEnd;
    },
    setClassOverDialogState: setter('classOverDialogState'),
    setCanRecord: setter('canRecord'),
    setAutoPlatform(state, flag: boolean | number) {
      state.isAutoPlatform = Boolean(flag);
    },
    setSubWinCreated(state, name: SubWindowName) {
      // A window that reports again is listed once. No commit here takes a name out, so the list
      // doesn't tell which windows are still open.
      if (!state.subWinCreated.includes(name)) state.subWinCreated.push(name);
    },
  },
});
