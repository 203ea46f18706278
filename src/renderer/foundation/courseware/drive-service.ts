import { listOf } from '@common/wire-numbers';
import { LocalStore } from '../settings';
import { TinyEventEmitter } from '../utilities/emitter';
import type { MaterialType } from './kinds';
import { ObjectUploads, type UploadOptions, type UploadFile, type UploadSource } from './object-uploads';
import type { DriveSummary, ListedFiles, MaterialRecord } from './records';

/** How a page reaches the storage and the drive. */
interface DriveSource extends UploadSource {
  /** Sends a command, with the fields that say who asks. */
  post<Answer>(command: string, fields: object): Promise<Answer>;
  /** Ids of the lesson to which files belong that are registered without a bound phone. */
  lesson(): object;
}

/** Files of the user: uploads into the object storage, and the personal drive. */
export class DriveService<
  Events extends { [Name in keyof Events]: unknown[] } = Record<never, never>,
> extends TinyEventEmitter<Events> {
  private readonly uploads: ObjectUploads;

  constructor(protected readonly source: DriveSource) {
    super();
    this.uploads = new ObjectUploads(source);
  }

  /** Fresh storage credentials. */
  initCos = () => this.uploads.renew();
  uploadFile = (file: UploadFile, options: UploadOptions) => this.uploads.uploadFile(file, options);

  /** Users with a bound phone keep their files in the material centre, which has commands of its own. */
  getBindPhoneStatus(): boolean {
    return Boolean(LocalStore.getSingleData('user_is_bindPhone'));
  }

  uploadFileToMaterialCenter(type: MaterialType, data: MaterialRecord) {
    return this.source.post('user/qv.big_class.user.upload_courseware', { type, data });
  }

  transcodeFile({ name, size }: Pick<File, 'name' | 'size'>, address: string, type: MaterialType) {
    return this.source.post('courseware/qv.big_class.class.create_transcode', {
      ...this.source.lesson(),
      file_name: name,
      file_size: size,
      file_url: address,
      file_type: type,
    });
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

  protected async listFiles(fields: object): Promise<ListedFiles> {
    const answer = await this.source.post<ListedFiles>('user/qv.big_class.user.courseware_list', fields);
    return { list: listOf(answer?.list), total: answer?.total || 0 };
  }

  deleteFile(ids: string | string[]) {
    return this.getBindPhoneStatus()
      ? this.source.post('user/qv.big_class.user.del_courseware', { material_id: ids })
      : this.source.post('courseware/qv.big_class.class.del_courseware', { ids });
  }

  renameFile(id: string, title: string) {
    return this.getBindPhoneStatus()
      ? this.source.post('user/qv.big_class.user.edit_courseware', { material_id: id, title })
      : this.source.post('user/qv.big_class.user.courseware_update_name', { id, title });
  }

  getSummary() {
    return this.source.post<DriveSummary>('user/qv.big_class.user.get_material_summary', {
      is_bind_phone: this.getBindPhoneStatus() ? 1 : 0,
    });
  }
}
