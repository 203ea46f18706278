/*
 * Turns an order about the running class into a single server request and returns its result
 * unchanged. Nothing is kept here and no store is touched, so a caller has to update its own state
 * and handle a failure itself. Requests go through `postForLesson`, except the question about
 * local recording.
 */
import type { Flag } from '@common/records';
import { OnBoardMode } from '@classroom/constants';
import { bigClassIpc } from '@classroom/bridge';
import { BigClassHttp } from '@foundation/http';
import { ownId, postForLesson } from './lesson-commands';

/** The kind of member whose right is changed: a teacher or assistant himself, a student, an assistant. */
export type OperationObject = 0 | 1 | 2;

/**
 * `stop_time` can be missing, so a caller needs the end it already knows as a fallback.
 */
export interface ClassTimes {
  actual_start_time: string;
  stop_time?: string;
}

/**
 * Writes a class's state, recording, rights and places to the server. The other clients hear of a change by
 * a message, not from here.
 */
export const classCommands = {
  // 1 begins the class and 2 ends it. The client's other states, 0 and 3, can't be posted from
  // here.
  postLessonState: (state: 1 | 2) =>
    postForLesson<ClassTimes>('manage/qv.big_class.lesson.state', { lesson_state: state }),
  /** Rejects when the class may not begin. */
  testInBeforeClass: () => postForLesson('manage/qv.big_class.lesson.before_test'),
  /** 1800: half an hour longer. 0: ends on time. */
  delayClass: (seconds: number) =>
    postForLesson('manage/qv.big_class.lesson.set_delay', { delay_time: seconds }),

  startRecord: () => postForLesson('manage/qv.big_class.recording.begin', { user_id: ownId() }),
  pauseRecord: () => postForLesson('manage/qv.big_class.recording.pause'),
  resumeRecord: () => postForLesson('manage/qv.big_class.recording.resume'),
  stopRecord: () => postForLesson('manage/qv.big_class.recording.stop'),
  // Sends just the `app_id`, read from the lesson data at the time of the call.
  canUseLocalRecord: () =>
    BigClassHttp.post<{ can_use_local_record: Flag }>('manage/qv.big_class.lesson.can_use_local_record', {
      app_id: bigClassIpc.getLessonData().app_id,
    }),

  // Without `isAll` the request is marked 0, as one about a single user; `userId` goes along in
  // either case.
  updateCameraState: (userId: string, isForbid: Flag, operationObject: OperationObject, isAll: Flag = 0) =>
    postForLesson('manage/qv.big_class.student.camera', {
      user_id: userId,
      is_forbid_camera: isForbid,
      operation_object: operationObject,
      is_all: isAll,
    }),
  updateMicState: (userId: string, isForbid: Flag, operationObject: OperationObject, isAll: Flag = 0) =>
    postForLesson('manage/qv.big_class.student.microphone', {
      user_id: userId,
      is_forbid_microphone: isForbid,
      operation_object: operationObject,
      is_all: isAll,
    }),
  updateBoardState: (userId: string, isForbid: Flag, isAll: Flag = 0) =>
    postForLesson('manage/qv.big_class.student.board', {
      user_id: userId,
      is_forbid_board: isForbid,
      is_all: isAll,
    }),
  // Accepts a boolean as well, but sends 1 or 0.
  updateStudentForbidWordsState: (userId: string, isForbid: Flag, isAll: boolean | Flag = 0) =>
    postForLesson('manage/qv.big_class.student.forbid_words', {
      user_id: userId,
      is_forbid_word: isForbid,
      is_all: isAll ? 1 : 0,
    }),
  // `operation_flag` may come as a boolean or a number, so test whether it is truthy instead of
  // comparing it with `true`.
  checkMicOrCameraAuth: (
    userId: string,
    isOpen: Flag,
    operationObject: OperationObject,
    operationType: number,
  ) =>
    postForLesson<{ operation_flag: boolean | Flag; msg: string }>('manage/qv.big_class.check_auth', {
      user_id: userId,
      is_open: isOpen,
      operation_type: operationType,
      operation_object: operationObject,
    }),

  updatePlatformState: (userId: string, state: Flag, operationObject: OperationObject) =>
    postForLesson('manage/qv.big_class.student_platform.state', {
      user_id: userId,
      state,
      operation_object: operationObject,
    }),
  // Both ids are strings, so the compiler won't notice if they are passed in the wrong order.
  updatePlatformStateForOneVsOne: (beforeUserId: string, afterUserId: string) =>
    postForLesson('manage/qv.big_class.student_platform.one', {
      before_user_id: beforeUserId,
      after_user_id: afterUserId,
    }),
  // The mode is sent only with state 1, the drag data only in free mode. State 1 in free mode
  // sends both, state 1 in another mode leaves out `drag_data`, and state 0 without a mode sends
  // neither.
  updatePodiumList: (
    userId: string,
    userRole: 1 | 2,
    state: Flag,
    onBoardMode: OnBoardMode | undefined,
    dragData: string,
    dragAction?: string | number,
  ) =>
    postForLesson('manage/qv.big_class.student_board.state_new', {
      user_id: userId,
      user_role: userRole,
      state,
      drag_action: dragAction,
      ...(state ? { on_board_mode: onBoardMode } : {}),
      ...(onBoardMode === OnBoardMode.free ? { drag_data: dragData } : {}),
    }),
  // `user_id` is whoever gives the order; the members concerned are joined with commas, so `['a',
  // 'b']` goes out as `a,b`.
  batchUpdatePodiumState: (userIds: readonly string[], state: Flag) =>
    postForLesson('manage/qv.big_class.student_board.batch_state', {
      user_id: ownId(),
      user_ids: userIds.join(','),
      state,
    }),
  // 1 hides the videos, 0 shows them.
  setVideoPlace: (isHidden: Flag) =>
    postForLesson('manage/qv.big_class.lesson.set_video_place', { type: isHidden }),
};
