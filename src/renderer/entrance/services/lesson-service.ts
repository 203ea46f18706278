import { failureText } from '@foundation/http';
import { TinyEventEmitter } from '@foundation/utilities';
import { CourseModel, type RoleFilter } from './course-model';

interface LessonEvents {
  /** Show this course in the list of all courses. */
  jumpToClassDetail: [course: { id: string; name: string }];
}

/** Lessons, courses and lives of the user, and what is asked before entering one. */
export class LessonService extends TinyEventEmitter<LessonEvents> {
  constructor(private readonly model = new CourseModel()) {
    super();
  }

  getImmediatelyLive(...fields: Parameters<CourseModel['getImmediatelyLive']>) {
    return this.model.getImmediatelyLive(...fields);
  }

  getCourseList(roleState: RoleFilter = 2, page = 1, pageSize = 10, search = '') {
    return this.model.getCourseList(roleState, search, page, pageSize);
  }

  getCourseDetail(appId: string, classId: string, roleState?: RoleFilter) {
    return this.model.getCourseDetail(appId, classId, roleState);
  }

  getCourseLessonList(
    appId: string,
    classId: string,
    lessonState: number,
    roleState: RoleFilter = 2,
    pageIndex = 1,
    pageSize = 10,
    search = '',
  ) {
    return this.model.getCourseLessonList(
      appId,
      classId,
      lessonState,
      roleState,
      search,
      pageIndex,
      pageSize,
    );
  }

  getLessonList(roleState: RoleFilter = 0, lessonState = 0, page = 1, pageSize = 10, search = '') {
    return this.model.getLessonList(roleState, lessonState, search, page, pageSize);
  }

  getPublicList(...fields: Parameters<CourseModel['getPublicList']>) {
    return this.model.getPublicList(...fields);
  }

  getOtherEndUrl(liveId: string) {
    return this.model.getOtherEndUrl(liveId);
  }

  getTeacherDataReport(appId: string, liveId: string) {
    return this.model.getTeacherDataReport(appId, liveId);
  }

  grayList(switches: Record<string, string>) {
    return this.model.grayList(switches);
  }

  /** 1 when the shop may teach, else the reason in words for the user. */
  async queryArrear(appId: string): Promise<1 | string> {
    try {
      await this.model.queryArrear(appId);
      return 1;
    } catch (error) {
      return failureText(error);
    }
  }

  checkHasNewLessonBig(unionId: string) {
    return this.model.checkHasNewLessonBig(unionId);
  }

  checkHasNewLessonPub(unionId: string) {
    return this.model.checkHasNewLessonPub(unionId);
  }

  getLessonDetail(...fields: Parameters<CourseModel['getLessonDetail']>) {
    return this.model.getLessonDetail(...fields);
  }

  getLessonCount(start: string, end: string) {
    return this.model.getLessonCount(start, end);
  }

  getLessonCalendar(start: string, end: string) {
    return this.model.getLessonCalendar(start, end);
  }
}
