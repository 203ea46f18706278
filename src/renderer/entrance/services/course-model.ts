/*
 * Turns questions about courses, lessons and lives into POST requests and gives their answers a
 * type. The methods map arguments to the field names of their endpoint and return the promise of
 * the request, so failures are left to the caller. Nothing is cached here. Endpoints differ in how
 * they name paging and search and in whether fields are nested, so a field name can't be carried
 * over from one method to another.
 */
import type { LessonRecord, LiveRecord, RoleCode } from '@common/records';
import { LiveStreamHttp } from '@foundation/http';
import type {
  CourseRecord,
  DataReport,
  GrayAnswer,
  LessonPage,
  LivePage,
  OtherEndAddresses,
} from './course-records';
import { Model } from './model';

/** Filter of lesson lists: 0 teacher, 1 student, 2 all, 3 assistant. */
export type RoleFilter = 0 | 1 | 2 | 3;

export class CourseModel extends Model {
  /** Makes the user a lecturer of the live behind an invitation. */
  getImmediatelyLive(
    privateKey: string,
    nickname: string,
    openId: string,
    phone: string,
    type: number | '',
    avatar: string,
  ) {
    return this.http.post<LiveRecord>('_alive/client/client_become_teacher', {
      private_key: privateKey,
      wx_nickname: nickname,
      universal_open_id: openId,
      phone,
      type,
      wx_avatar: avatar,
    });
  }

  /**
   * Role and lesson state are both numbers, as are page and page size, so swapped arguments can
   * compile unnoticed. The second page of ten is `page` 2, `pageSize` 10.
   */
  getLessonList(roleState: RoleFilter, lessonState: number, search: string, page: number, pageSize: number) {
    return this.http.post<LessonPage>('course/qv.big_class.lesson.user.list', {
      role_state: roleState,
      lesson_state: lessonState,
      search,
      page,
      pagesize: pageSize,
      new_flag: 1,
    });
  }

  getCourseList(roleState: RoleFilter, search: string, page: number, pageSize: number) {
    // The page size is spelled `pagesize` here and in `getLessonList`, but `page_size` in
    // `getCourseLessonList`.
    return this.http.post<{ class_list: CourseRecord[] }>('class_manage/qv.big_class.class.list', {
      role_state: roleState,
      search,
      page,
      pagesize: pageSize,
    });
  }

  /**
   * Without a given role the filter is 2, which takes in the course whatever the user's role in
   * it.
   */
  getCourseDetail(appId: string, classId: string, roleState: RoleFilter = 2) {
    const fields = { app_id: appId, class_id: classId, role_state: roleState };
    return this.http.post<CourseRecord>('class_manage/qv.big_class.client.class.detail', fields);
  }

  getCourseLessonList(
    appId: string,
    classId: string,
    lessonState: number,
    roleState: RoleFilter,
    search: string,
    pageIndex: number,
    pageSize: number,
  ) {
    // This endpoint has its own names for the same things: `search_content` for the search and
    // `page_index` for the page.
    return this.http.post<{ lesson: LessonRecord[] }>('course/qv.big_class.lesson.user.class.lesson_list', {
      app_id: appId,
      class_id: classId,
      role_state: roleState,
      lesson_state: lessonState,
      search_content: search,
      page_index: pageIndex,
      page_size: pageSize,
    });
  }

  getPublicList(state: number, page: number, limit: number, title: string, unionId?: string, phone?: string) {
    // Goes through `LiveStreamHttp`, not the model's own `http`, and wants its fields inside
    // `buz_data`. The page size is called `limit`.
    return LiveStreamHttp.post<LivePage>('_live_client_sever/_live_client/get_alive_lists', {
      buz_data: { universal_union_id: unionId, state, title, page, limit, phone, contain_round_table: 1 },
    });
  }

  getOtherEndUrl(liveId: string) {
    // The wrapper is `bizData` here, not `buz_data` as in the live list.
    return this.http.post<OtherEndAddresses>('_alive/pc_teacher/teacher_go_to_alive', {
      bizData: { resource_type: 4, alive_id: liveId, is_anchor: 0 },
    });
  }

  getTeacherDataReport(appId: string, liveId: string) {
    const fields = { app_id: appId, alive_id: liveId };
    return this.http.post<DataReport>('_alive/pc_teacher/get_teacher_data_report', fields);
  }

  /** Switches by name, each asked for a shop id or "*". */
  grayList(switches: Record<string, string>) {
    // The switches are the whole body, unchanged. The answer is looked up in two steps, first by
    // the switch and then by the value that was asked for it.
    return this.http.post<GrayAnswer>('_alive/client/is_in_special_menu', switches);
  }

  /** Rejects when the shop's account does not allow teaching. */
  queryArrear(appId: string) {
    // The answer has no type because its content does not matter: a promise that resolves is the
    // permission.
    return this.http.post('manage/qv.big_class.account.judge', { app_id: appId });
  }

  /**
   * Counterpart of `checkHasNewLessonPub`. The two answer under different names, `has_new_lesson`
   * and `check_push`, and both give a number, not a boolean.
   */
  checkHasNewLessonBig(unionId: string) {
    const fields = { universal_union_id: unionId };
    return this.http.post<{ has_new_lesson: number }>('user/qv.big_class.user.has_new_lesson', fields);
  }

  checkHasNewLessonPub(unionId: string) {
    // The union id is nested here, while `checkHasNewLessonBig` sends it at the top level.
    const fields = { buz_data: { universal_union_id: unionId } };
    return this.http.post<{ check_push: number }>('_alive/client/check_push', fields);
  }

  /** Seconds until the lesson starts, as the server counts them now. */
  getLessonDetail(lessonId: string, classId: string, role: RoleCode) {
    const fields = { lesson_id: lessonId, class_id: classId, role };
    // `before_time` can be absent, so callers need a case for undefined.
    return this.http.post<{ before_time?: number }>('user/qv.big_class.user.get_lesson_before_time', fields);
  }

  /** Days are YYYY-MM-DD, both included; days without lessons are absent. */
  getLessonCount(start: string, end: string) {
    // Role state 2 counts lessons of all roles. There is no page argument, so one request with a
    // page size of 1000 has to cover the whole span.
    const fields = { start_time: start, end_time: end, role_state: 2, page_size: 1000 };
    return this.http.post<Record<string, { count: number }>>(
      'course/qv.big_class.lesson.user.list.count',
      fields,
    );
  }

  /**
   * Takes the same span and roles as `getLessonCount`, but answers with the lessons themselves, as
   * one array per key instead of a count.
   */
  getLessonCalendar(start: string, end: string) {
    const fields = { start_time: start, end_time: end, role_state: 2, lesson_state: -1, page_size: 1000 };
    return this.http.post<Record<string, LessonRecord[]>>(
      'course/qv.big_class.lesson.user.list.calendar',
      fields,
    );
  }
}
