import type { TimerAction } from '@common/class-tools';
import { bigClassIpc, type StoredLesson } from '../bridge/big-class-ipc';
import { LessonStates, type LessonState } from '@foundation/constants/lessons';
import { BigClassHttp } from '@foundation/http/clients';
import { isWithinHalfHour } from '@foundation/utilities/time';
import { useBoardModule, usePersonalInfoModule, useRootStore } from '../store';
import type {
  BoardPages,
  ClassroomSkin,
  GrayConfig,
  LessonTimer,
  NicknameAnswer,
  PlatformNumber,
} from './lesson-answers';
import { lessonIds } from './lesson-ids';

/** Short names of the lesson's fields; every other name stands for itself. */
const FIELDS = {
  lessonId: 'id',
  roomId: 'room_id',
  classId: 'class_id',
  appId: 'app_id',
  lessonState: 'lesson_state',
  playUrl: 'play_url',
  platformUser: 'platform_user',
  startTime: 'start_time',
  stopTime: 'stop_time',
  realUserId: 'real_user_id',
} as const;

type FieldOf<Name> = Name extends keyof typeof FIELDS ? (typeof FIELDS)[Name] : Name;
type LessonName = keyof typeof FIELDS | keyof StoredLesson;
type LessonValues<Name extends LessonName> = {
  [Key in Name]: FieldOf<Key> extends keyof StoredLesson ? StoredLesson[FieldOf<Key>] : never;
};

/**
 * The lesson that the big-class window was opened for: its record, which a reload and the sub-windows find
 * in the settings, and the commands that concern the lesson as a whole. The commands give the server's
 * answer or reject with an `HttpFailure`.
 */
export class LessonDataService {
  private lesson = bigClassIpc.getLessonData();
  private grayConfig: GrayConfig | null = null;

  /** `getLessonData('lessonId', 'appId')` gives these two, `getLessonData()` the whole record. */
  getLessonData(): StoredLesson;
  getLessonData<Name extends LessonName>(...names: Name[]): LessonValues<Name>;
  getLessonData(...names: LessonName[]): object {
    if (names.length === 0) return this.lesson;
    const fields: Record<string, string> = FIELDS;
    const lesson: Record<string, unknown> = { ...this.lesson };
    return Object.fromEntries(names.map((name) => [name, lesson[fields[name] ?? name]]));
  }

  changeLocalLessonData(fields: Partial<StoredLesson>): void {
    this.lesson = bigClassIpc.setLessonData(fields);
  }

  changeLessonState(state: LessonState): void {
    this.changeLocalLessonData({ lesson_state: state });
    useRootStore().commit('setLessonState', state);
  }

  updateBeforeClassLessonState(secondsToStart: number): void {
    const seconds = Math.max(0, secondsToStart);
    useRootStore().commit('setBeforeTime', seconds);
    this.changeLessonState(
      isWithinHalfHour(seconds) ? LessonStates.INTERACTIVE_STAGE : LessonStates.BEFORE_CLASS,
    );
  }

  /** A board follows the teacher's page until somebody says otherwise. */
  getBoardSyncStatus(boardId: string): boolean {
    return useBoardModule().boardPageInfo[boardId]?.boardSyncStatus ?? true;
  }

  operateTimer(timerId: number | string, state: TimerAction, remainder: number, permissionToken?: string) {
    return BigClassHttp.post<Pick<LessonTimer, 'timer_id'>>('course/qv.big_class.lesson_timer.operate', {
      timer_id: timerId,
      state,
      remainder,
      ...this.ids(),
      operate_user_id: usePersonalInfoModule().getSelfUserId,
      permission_token: permissionToken,
    });
  }

  /** An empty list when the lesson has no timer. */
  getTimer() {
    return BigClassHttp.post<LessonTimer | []>('course/qv.big_class.lesson_timer.get_timer', this.ids());
  }

  getCourseBackground() {
    return BigClassHttp.post<ClassroomSkin>('base/qv.big_class.skin_module', { app_id: this.lesson.app_id });
  }

  getPlatformNumber() {
    return BigClassHttp.post<PlatformNumber>('course/qv.big_class.lesson.get_platform_user', this.ids());
  }

  /** Asked until the first answer, then remembered; null while the server doesn't give it. */
  async getGrayConfig(): Promise<GrayConfig | null> {
    try {
      this.grayConfig ??= await BigClassHttp.post<GrayConfig>('base/qv.big_class.get_conf', {
        app_id: this.lesson.app_id,
        grey_key_set: ['bclass_trtc_render_mode', 'enable_double_stream'],
        biz_key_set: ['video_resolution', 'audio_3A_conf', 'is_hidden_video', 'is_member_list_export'],
      });
    } catch {
      // The class runs with the usual settings; the failure itself is logged by the client.
    }
    return this.grayConfig;
  }

  updateBoardSyncStatus(boardId: string, isSynchronised: boolean, page: number) {
    return BigClassHttp.post('course/qv.big_class.lesson.update_whiteboard_status', {
      ...this.ids(),
      is_sync_wb: isSynchronised ? 1 : 0,
      wb_id: boardId,
      t_wb_page: page,
    });
  }

  updateBoardMaxPage(boardId: string, page: number) {
    return BigClassHttp.post('course/qv.big_class.lesson.whiteboard_page', {
      ...this.ids(),
      page_no: page,
      wb_id: boardId,
    });
  }

  updateBoardPage(boardId: string, page: number, isFirst: boolean) {
    return BigClassHttp.post('course/qv.big_class.lesson.turn_page', {
      ...this.ids(),
      page_no: page,
      wb_id: boardId,
      is_first: isFirst ? 1 : 0,
      user_id: usePersonalInfoModule().getSelfUserId,
    });
  }

  getBoardPageInfo() {
    return BigClassHttp.post<BoardPages>('base/qv.big_class.get_page_info', {
      ...this.ids(),
      user_id: usePersonalInfoModule().getSelfUserId,
    });
  }

  updateAlterNicknameSwitchStatus(status: 0 | 1) {
    return BigClassHttp.post('manage/qv.big_class.update_nickname_switch', {
      switch: status,
      room_id: this.lesson.room_id,
      ...this.ids(),
    });
  }

  updateNickname({ userId, newNickname }: { userId: string; newNickname: string }) {
    return BigClassHttp.post<NicknameAnswer>('manage/qv.big_class.update_nickname', {
      ...this.ids(),
      class_id: this.lesson.class_id,
      room_id: this.lesson.room_id,
      real_user_id: this.lesson.real_user_id,
      lesson_user_id: userId,
      nickname: newNickname,
    });
  }

  private ids() {
    return lessonIds(this.lesson);
  }
}
