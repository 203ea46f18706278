/*
 * Lists, uploads, renames and deletes courseware and fetches the credentials for the file storage.
 * Several operations exist twice, for users with a bound phone and for those without, and go to
 * different endpoints. Listing and summary have one endpoint and a flag instead. The caller has to
 * choose the variant or set the flag, as nothing is checked here.
 */
import type { DriveSummary, ListedFiles, MaterialRecord, MaterialType } from '@foundation/courseware';
import { Model } from './model';

export interface StorageToken {
  /**
   * Bucket and app id together name the storage bucket: `files` and `1` become `files-1`.
   */
  cos_bucket: string;
  cos_app_id: string;
  cos_region: string | null;
  /**
   * Can be absent, and `cos_region` can be null, so users of the token have to handle both.
   */
  credentials?: { tmpSecretId: string; tmpSecretKey: string; sessionToken: string };
  /** Seconds. */
  startTime: number;
  expiredTime: number;
}

/** What users without a bound phone send in place of a shop, a course and a lesson. */
const NO_SHOP = 'appQuorvoBclass01';

export class CoursewareModel extends Model {
  getCosToken() {
    return this.http.get<StorageToken>('other/qv.big_class.class.get_cos_token');
  }

  uploadFile(token: string, type: MaterialType, data: MaterialRecord) {
    return this.http.post('user/qv.big_class.user.upload_courseware', { token, type, data });
  }

  /**
   * Sends the address of the file, not its content, so the file has to be stored beforehand. Shop,
   * course and lesson all get the same placeholder, which leaves the union id to tell whose file
   * it is.
   */
  uploadFileNoBinding(name: string, size: number, address: string, type: MaterialType, unionId: string) {
    return this.http.post('courseware/qv.big_class.class.create_transcode', {
      file_name: name,
      file_size: size,
      file_url: address,
      file_type: type,
      app_id: NO_SHOP,
      class_id: NO_SHOP,
      lesson_id: NO_SHOP,
      universal_union_id: unionId,
    });
  }

  getUploadedFiles(fields: {
    token: string;
    lesson_id: string;
    type: 1 | 2;
    keyword: string;
    upload_num: number;
    page: number;
    page_size: number;
    is_bind_phone: 0 | 1;
    universal_union_id: string;
  }) {
    return this.http.post<ListedFiles>('user/qv.big_class.user.courseware_list', fields);
  }

  /**
   * A single id and a list go out under the same field, in the form they were given.
   */
  deleteFile(token: string, materialId: string | string[]) {
    return this.http.post('user/qv.big_class.user.del_courseware', { token, material_id: materialId });
  }

  /**
   * Takes no token, unlike `deleteFile`, and calls the field `ids`.
   */
  deleteFileNoBindingPhone(ids: string | string[]) {
    return this.http.post('courseware/qv.big_class.class.del_courseware', { ids });
  }

  renameFile(token: string, materialId: string, title: string) {
    const fields = { token, material_id: materialId, title };
    return this.http.post('user/qv.big_class.user.edit_courseware', fields);
  }

  renameFileNoBindingPhone(token: string, id: string, title: string) {
    // The file is named by `id` here, but by `material_id` in `renameFile`.
    return this.http.post('user/qv.big_class.user.courseware_update_name', { token, id, title });
  }

  getSummary(token: string, isBindPhone: 0 | 1) {
    const fields = { token, is_bind_phone: isBindPhone };
    return this.http.post<DriveSummary>('user/qv.big_class.user.get_material_summary', fields);
  }
}
