import { entranceIpc } from '@foundation/bridge';
import { openCloud } from '@foundation/cloud';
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
import { LocalStore } from '@foundation/settings';
import { entranceHttp } from './entrance-http';

/** What users without a bound phone send in place of a shop, a course and a lesson. */
const NO_SHOP = 'appQuorvoBclass01';

/** Files of the user: uploads into the object storage, and the personal drive. */
export class CoursewareService {
  private readonly uploads = new ObjectUploads({
    cloud: () => openCloud(entranceIpc),
    askToken: () => entranceHttp.get<StorageToken>('other/qv.big_class.class.get_cos_token'),
    folder: () => this.unionId,
    log: (record) => entranceIpc.consoleLog(record, 'info'),
  });

  initCos = () => this.uploads.renew();
  uploadFile = (file: UploadFile, callbacks: UploadCallbacks) => this.uploads.uploadFile(file, callbacks);

  uploadFileToMaterialCenter(type: MaterialType, data: MaterialRecord) {
    return entranceHttp.post('user/qv.big_class.user.upload_courseware', { token: this.token, type, data });
  }

  transcodeFile({ name, size }: Pick<File, 'name' | 'size'>, address: string, type: MaterialType) {
    return entranceHttp.post('courseware/qv.big_class.class.create_transcode', {
      file_name: name,
      file_size: size,
      file_url: address,
      file_type: type,
      app_id: NO_SHOP,
      class_id: NO_SHOP,
      lesson_id: NO_SHOP,
      universal_union_id: this.unionId,
    });
  }

  getPersonalUploadedFiles(keyword: string, uploadCount: number, page: number, pageSize: number) {
    const isBound = this.getBindPhoneStatus();
    return entranceHttp.post<ListedFiles>('user/qv.big_class.user.courseware_list', {
      token: this.token,
      lesson_id: '',
      type: isBound ? 2 : 1,
      keyword,
      upload_num: uploadCount,
      page,
      page_size: pageSize,
      is_bind_phone: isBound ? 1 : 0,
      universal_union_id: this.unionId,
    });
  }

  deleteFile(ids: string | string[]) {
    if (!this.getBindPhoneStatus()) {
      return entranceHttp.post('courseware/qv.big_class.class.del_courseware', { ids });
    }
    const fields = { token: this.token, material_id: ids };
    return entranceHttp.post('user/qv.big_class.user.del_courseware', fields);
  }

  renameFile(id: string, title: string) {
    const { token } = this;
    return this.getBindPhoneStatus()
      ? entranceHttp.post('user/qv.big_class.user.edit_courseware', { token, material_id: id, title })
      : entranceHttp.post('user/qv.big_class.user.courseware_update_name', { token, id, title });
  }

  getSummary() {
    return entranceHttp.post<DriveSummary>('user/qv.big_class.user.get_material_summary', {
      token: this.token,
      is_bind_phone: this.getBindPhoneStatus() ? 1 : 0,
    });
  }

  /** Users with a bound phone keep their files in the material centre, which has commands of its own. */
  getBindPhoneStatus(): boolean {
    return Boolean(LocalStore.getSingleData('user_is_bindPhone'));
  }

  /** Read at each use: the user may log in after the service was created. */
  private get unionId(): string {
    return entranceIpc.getLoginData().unionid ?? '';
  }

  private get token(): string {
    return entranceIpc.getLoginData().token ?? '';
  }
}
