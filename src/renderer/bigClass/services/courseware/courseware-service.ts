import { bigClassIpc } from '@classroom/bridge';
import type { LessonDataService } from '@classroom/lesson';
import type { Cloud } from '@foundation/cloud';
import {
  ObjectUploads,
  type DriveSummary,
  type ListedFiles,
  type MaterialRecord,
  type MaterialType,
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

  /** Fresh storage credentials. */
  initCos = () => this.uploads.renew();
  uploadFile = (file: UploadFile, callbacks: UploadCallbacks) => this.uploads.uploadFile(file, callbacks);

  uploadFileToMaterialCenter(type: MaterialType, data: MaterialRecord) {
    return this.post('user/qv.big_class.user.upload_courseware', { type, data });
  }

  transcodeFile({ name, size }: Pick<File, 'name' | 'size'>, address: string, type: MaterialType) {
    return this.post('courseware/qv.big_class.class.create_transcode', {
      ...this.lessonIds(),
      file_name: name,
      file_size: size,
      file_url: address,
      file_type: type,
    });
  }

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
    return this.post<ListedFiles>('user/qv.big_class.user.courseware_list', fields);
  }

  /** From the teacher's drive. */
  deleteFile(ids: string | string[]) {
    return this.getBindPhoneStatus()
      ? this.post('user/qv.big_class.user.del_courseware', { material_id: ids })
      : this.post('courseware/qv.big_class.class.del_courseware', { ids });
  }

  /** From the lesson's courseware. */
  removeFromLesson(id: string) {
    return this.post('courseware/qv.big_class.class.del_courseware', { id, ...this.lessonIds() });
  }

  renameFile(id: string, title: string) {
    return this.getBindPhoneStatus()
      ? this.post('user/qv.big_class.user.edit_courseware', { material_id: id, title })
      : this.post('user/qv.big_class.user.courseware_update_name', { id, title });
  }

  getSummary() {
    return postForLesson<DriveSummary>('user/qv.big_class.user.get_material_summary', {
      is_bind_phone: this.getBindPhoneStatus() ? 1 : 0,
    });
  }

  private lessonIds() {
    const { lessonId, classId } = this.lesson.getLessonData('lessonId', 'classId');
    return { lesson_id: lessonId, class_id: classId };
  }

  private post<Answer = unknown>(command: string, fields: object): Promise<Answer> {
    return BigClassHttp.post<Answer>(command, { app_id: this.appId, ...fields });
  }
}
