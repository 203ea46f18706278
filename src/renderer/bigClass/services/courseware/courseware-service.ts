import { bigClassIpc } from '@classroom/bridge';
import type { LessonDataService } from '@classroom/lesson';
import type { Cloud } from '@foundation/cloud';
import {
  ObjectUploads,
  type DriveSummary,
  type ListedFiles,
  type StorageToken,
  type UploadCallbacks,
  type UploadFile,
} from '@foundation/courseware';
import { BigClassHttp } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { postForLesson } from '../lesson-commands';

/** `quorvoCourseWare`: personal files and the lesson's courseware. */
export class CoursewareService extends TinyEventEmitter<{
  /** The lists ask for a screen share, which suits the file better. */
  useShareScreen: [];
}> {
  constructor(
    private readonly lesson: LessonDataService,
    private readonly cloud: Pick<Cloud, 'createStorage'>,
  ) {
    super();
  }

  private readonly uploads = new ObjectUploads({
    cloud: () => this.cloud,
    askToken: () =>
      BigClassHttp.get<StorageToken>('other/qv.big_class.class.get_cos_token', { app_id: this.appId }),
    folder: () => this.appId,
    log: (record) => bigClassIpc.consoleLog(record, 'info'),
  });

  private get appId(): string {
    return this.lesson.getLessonData('appId').appId;
  }

  uploadFile = (file: UploadFile, callbacks: UploadCallbacks) => this.uploads.uploadFile(file, callbacks);

  /** Users with a bound phone keep their files in the material centre, which has commands of its own. */
  getBindPhoneStatus(): boolean {
    return Boolean(LocalStore.getSingleData('user_is_bindPhone'));
  }

  getPersonalUploadedFiles(keyword: string, uploadCount: number, page: number, pageSize: number) {
    const isBound = this.getBindPhoneStatus();
    return this.listFiles({
      lesson_id: '',
      type: isBound ? 2 : 1,
      keyword,
      upload_num: uploadCount,
      page,
      page_size: pageSize,
      is_bind_phone: isBound ? 1 : 0,
    });
  }

  /** What the lesson's course brings along. */
  getAuthUploadedFiles(page: number, pageSize: number) {
    const { lessonId } = this.lesson.getLessonData('lessonId');
    const usual = { type: 1, keyword: '', upload_num: 0, is_bind_phone: 1 };
    return this.listFiles({ lesson_id: lessonId, ...usual, page, page_size: pageSize });
  }

  private listFiles(fields: object) {
    return BigClassHttp.post<ListedFiles>('user/qv.big_class.user.courseware_list', {
      app_id: this.appId,
      ...fields,
    });
  }

  getSummary() {
    return postForLesson<DriveSummary>('user/qv.big_class.user.get_material_summary', {
      is_bind_phone: this.getBindPhoneStatus() ? 1 : 0,
    });
  }
}
