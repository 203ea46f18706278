/*
 * Supplies the general drive service with what is particular to the big class: the token request,
 * the storage folder, and the shop and lesson that each request names. It adds two requests about
 * the lesson's courseware.
 */
import { bigClassIpc } from '@classroom/bridge';
import type { LessonDataService } from '@classroom/lesson';
import type { Cloud } from '@foundation/cloud';
import { DriveService, type StorageToken } from '@foundation/courseware';
import { BigClassHttp } from '@foundation/http';

/** `quorvoCourseWare`: personal files and the lesson's courseware. */
export class CoursewareService extends DriveService<{
  /** The lists ask for a screen share, which suits the file better. */
  useShareScreen: [];
}> {
  constructor(
    private readonly data: LessonDataService,
    cloud: Pick<Cloud, 'createStorage'>,
  ) {
    // Read from the lesson data at each use, so the constructor doesn't need the shop's id yet.
    const shop = () => ({ app_id: data.getLessonData('appId').appId });
    super({
      cloud: () => cloud,
      askToken: () => BigClassHttp.get<StorageToken>('other/qv.big_class.class.get_cos_token', shop()),
      folder: () => `big_class/${shop().app_id}`,
      log: (record) => bigClassIpc.consoleLog(record, 'info'),
      // The fields come last, so one named `app_id` would replace the shop's.
      post: (command, fields) => BigClassHttp.post(command, { ...shop(), ...fields }),
      lesson() {
        const { lessonId, classId } = data.getLessonData('lessonId', 'classId');
        return { lesson_id: lessonId, class_id: classId };
      },
    });
  }

  /** The courseware of the lesson's course. */
  getAuthUploadedFiles(page: number, pageSize: number) {
    const { lessonId } = this.data.getLessonData('lessonId');
    const usual = { type: 1, keyword: '', upload_num: 0, is_bind_phone: 1 };
    return this.listFiles({ lesson_id: lessonId, ...usual, page, page_size: pageSize });
  }

  removeFromLesson(id: string) {
    // The post function given to `super` adds the shop, so only the file and the lesson are named
    // here.
    const { source } = this;
    return source.post('courseware/qv.big_class.class.del_courseware', { id, ...source.lesson() });
  }
}
