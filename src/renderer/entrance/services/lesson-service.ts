/*
 * Turns calls about lessons, courses and lives into server posts, giving arguments the names that
 * each command expects. Lists go through the readers of read-lessons before the caller sees them,
 * and the two new-lesson checks go through numbersOf; other answers are handed on as they come. No
 * answer is kept here, so the methods can be called in any order. A failed request rejects, except
 * in queryArrear, which turns the failure into text.
 */
import type { LessonRecord, LiveRecord, RoleCode } from '@common/records';
import { numbersOf } from '@common/wire-numbers';
import { failureText, LiveStreamHttp } from '@foundation/http';
import { TinyEventEmitter } from '@foundation/utilities';
import type {
  CourseRecord,
  DataReport,
  GrayAnswer,
  LessonPage,
  LivePage,
  OtherEndAddresses,
} from './course-records';
import { entranceHttp } from './entrance-http';
import {
  readCourse,
  readCourseLessons,
  readCourses,
  readDays,
  readLessonPage,
  readLivePage,
} from './read-lessons';

/** Filter of lesson lists: 0 teacher, 1 student, 2 all, 3 assistant. */
export type RoleFilter = 0 | 1 | 2 | 3;

/**
 * Types the inherited emitter; the methods of LessonService emit nothing themselves.
 */
interface LessonEvents {
  /** Show this course in the list of all courses. */
  jumpToClassDetail: [course: { id: string; name: string }];
}

/** Lessons, courses and lives of the user, and what is asked before entering one. */
export class LessonService extends TinyEventEmitter<LessonEvents> {
  /** Makes the user a lecturer of the live behind an invitation. */
  getImmediatelyLive(
    privateKey: string,
    nickname: string,
    openId: string,
    phone: string,
    type: number | '',
    avatar: string,
  ) {
    return entranceHttp.post<LiveRecord>('_alive/client/client_become_teacher', {
      private_key: privateKey,
      wx_nickname: nickname,
      universal_open_id: openId,
      phone,
      type,
      wx_avatar: avatar,
    });
  }

  /**
   * Asks for all roles unless told otherwise. The page size travels as pagesize here but as
   * page_size in getCourseLessonList, so the two field sets can't be shared.
   */
  getCourseList(roleState: RoleFilter = 2, page = 1, pageSize = 10, search = '') {
    const fields = { role_state: roleState, search, page, pagesize: pageSize };
    return entranceHttp
      .post<{ class_list: CourseRecord[] }>('class_manage/qv.big_class.class.list', fields)
      .then(readCourses);
  }

  /**
   * Needs the shop id as well as the class id, and answers one course, whose lesson lists stay
   * absent if the server sent none.
   */
  getCourseDetail(appId: string, classId: string, roleState: RoleFilter = 2) {
    const fields = { app_id: appId, class_id: classId, role_state: roleState };
    return entranceHttp
      .post<CourseRecord>('class_manage/qv.big_class.client.class.detail', fields)
      .then(readCourse);
  }

  /**
   * lessonState has no default, unlike in getLessonList. The search text and page number also have
   * their own names here, search_content and page_index.
   */
  getCourseLessonList(
    appId: string,
    classId: string,
    lessonState: number,
    roleState: RoleFilter = 2,
    pageIndex = 1,
    pageSize = 10,
    search = '',
  ) {
    const fields = {
      app_id: appId,
      class_id: classId,
      role_state: roleState,
      lesson_state: lessonState,
      search_content: search,
      page_index: pageIndex,
      page_size: pageSize,
    };
    return entranceHttp
      .post<{ lesson: LessonRecord[] }>('course/qv.big_class.lesson.user.class.lesson_list', fields)
      .then(readCourseLessons);
  }

  /**
   * The role defaults to 0, teacher, while the course methods default to 2, all. A caller that
   * wants the lessons of every role must pass 2.
   */
  getLessonList(roleState: RoleFilter = 0, lessonState = 0, page = 1, pageSize = 10, search = '') {
    const filter = { role_state: roleState, lesson_state: lessonState, search };
    const fields = { ...filter, page, pagesize: pageSize, new_flag: 1 };
    return entranceHttp.post<LessonPage>('course/qv.big_class.lesson.user.list', fields).then(readLessonPage);
  }

  /**
   * Goes through LiveStreamHttp instead of entranceHttp, with its fields wrapped in buz_data. The
   * reader passes on the lists and the total and drops the rest of the answer.
   */
  getPublicList(state: number, page: number, limit: number, title: string, unionId?: string, phone?: string) {
    return LiveStreamHttp.post<LivePage>('_live_client_sever/_live_client/get_alive_lists', {
      buz_data: { universal_union_id: unionId, state, title, page, limit, phone, contain_round_table: 1 },
    }).then(readLivePage);
  }

  /**
   * The wrapper is bizData here but buz_data in getPublicList and checkHasNewLessonPub. These are
   * names on the wire, so making them alike would change the request.
   */
  getOtherEndUrl(liveId: string) {
    return entranceHttp.post<OtherEndAddresses>('_alive/pc_teacher/teacher_go_to_alive', {
      bizData: { resource_type: 4, alive_id: liveId, is_anchor: 0 },
    });
  }

  getTeacherDataReport(appId: string, liveId: string) {
    const fields = { app_id: appId, alive_id: liveId };
    return entranceHttp.post<DataReport>('_alive/pc_teacher/get_teacher_data_report', fields);
  }

  /** Switches by name, each asked for a shop id or "*". */
  grayList(switches: Record<string, string>) {
    return entranceHttp.post<GrayAnswer>('_alive/client/is_in_special_menu', switches);
  }

  /** 1 when the shop's account allows teaching, else the reason in words for the user. */
  async queryArrear(appId: string): Promise<1 | string> {
    // The await has to stay inside the try: without it the method would return 1 before the answer
    // came, and a refusal would miss the catch.
    try {
      await entranceHttp.post('manage/qv.big_class.account.judge', { app_id: appId });
      return 1;
    } catch (error) {
      // A reason is usually a truthy string, so callers must compare the result with 1 and not
      // test it for truth.
      return failureText(error);
    }
  }

  /**
   * Can resolve to null, so check the result before reading the number.
   */
  checkHasNewLessonBig(unionId: string): Promise<{ has_new_lesson: number } | null> {
    const fields = { universal_union_id: unionId };
    return entranceHttp
      .post<{ has_new_lesson: number }>('user/qv.big_class.user.has_new_lesson', fields)
      .then(numbersOf('has_new_lesson'));
  }

  checkHasNewLessonPub(unionId: string): Promise<{ check_push: number } | null> {
    const fields = { buz_data: { universal_union_id: unionId } };
    return entranceHttp
      .post<{ check_push: number }>('_alive/client/check_push', fields)
      .then(numbersOf('check_push'));
  }

  /** Seconds until the lesson starts, as the server counts them now. */
  getLessonDetail(lessonId: string, classId: string, role: RoleCode) {
    // before_time is optional in the answer, so a caller must be ready for a lesson without a
    // countdown.
    const fields = { lesson_id: lessonId, class_id: classId, role };
    return entranceHttp.post<{ before_time?: number }>(
      'user/qv.big_class.user.get_lesson_before_time',
      fields,
    );
  }

  /** Days are YYYY-MM-DD, both included; days without lessons are absent. */
  getLessonCount(start: string, end: string) {
    // Sends no page number: one request with a page size of 1000 stands for the whole range.
    const fields = { start_time: start, end_time: end, role_state: 2, page_size: 1000 };
    return entranceHttp.post<Record<string, { count: number }>>(
      'course/qv.big_class.lesson.user.list.count',
      fields,
    );
  }

  /**
   * Takes the same range as getLessonCount but answers the lessons themselves, keyed by day. It
   * sends -1 as the lesson state, where getLessonList sends 0 by default.
   */
  getLessonCalendar(start: string, end: string) {
    const fields = { start_time: start, end_time: end, role_state: 2, lesson_state: -1, page_size: 1000 };
    return entranceHttp
      .post<Record<string, LessonRecord[]>>('course/qv.big_class.lesson.user.list.calendar', fields)
      .then(readDays);
  }
}
