import { entranceIpc } from '@foundation/bridge';
import { openCloud } from '@foundation/cloud';
import type { DriveSummary, ListedFiles, MaterialRecord, MaterialType } from '@foundation/courseware';
import { LocalStore } from '@foundation/settings';
import { getFileExtension } from '@foundation/utilities';
import type { FileStorage } from '@platform/storage';
import { entranceHttp } from './entrance-http';

interface StorageToken {
  cos_bucket: string;
  cos_app_id: string;
  cos_region: string | null;
  credentials?: { tmpSecretId: string; tmpSecretKey: string; sessionToken: string };
  /** Seconds. */
  startTime: number;
  expiredTime: number;
}

/** A file that carries the digest of its content is stored under that name. */
export type UploadFile = File & { md5?: string };

export interface UploadCallbacks {
  /** `percent` runs from 0 to 1. */
  progress?: (progress: { percent: number }) => void;
  success: (address: string) => void;
  /** Called for every failed attempt, also for one that is repeated and may then succeed. */
  error: (reason: unknown, isRepeated: boolean) => void;
}

const MOST_ATTEMPTS = 3;
const DEFAULT_REGION = 'ap-shanghai';
/** What users without a bound phone send in place of a shop, a course and a lesson. */
const NO_SHOP = 'appQuorvoBclass01';

/** Files of the user: uploads into the object storage, and the personal drive. */
export class CoursewareService {
  private cos?: FileStorage;
  private bucket = '';
  private region = '';

  /** Fresh credentials for the storage. A failure leaves the client as it was. */
  async initCos(): Promise<void> {
    try {
      const answer = await entranceHttp.get<StorageToken>('other/qv.big_class.class.get_cos_token');
      this.bucket = `${answer.cos_bucket}-${answer.cos_app_id}`;
      this.region = answer.cos_region === null ? DEFAULT_REGION : answer.cos_region;
      this.cos = await createStorage(answer);
    } catch (error) {
      entranceIpc.consoleLog(error);
    }
  }

  async uploadFile(file: UploadFile, callbacks: UploadCallbacks, attempt = 1): Promise<void> {
    if (!this.cos) await this.initCos();
    if (!this.cos) {
      callbacks.error(new Error('The storage gave no credentials'), false);
      return;
    }
    const name = file.md5 ? `${file.md5}.${getFileExtension(file.name)}` : file.name;
    this.cos.putObject(
      {
        Bucket: this.bucket,
        Region: this.region,
        Key: `big_class/${this.unionId}/file/${Date.now()}/${name}`,
        Body: file,
        onProgress: callbacks.progress,
      },
      (error, stored) => {
        if (stored) {
          callbacks.success(stored.Location.includes('http') ? stored.Location : `http://${stored.Location}`);
          return;
        }
        entranceIpc.consoleLog({ message: 'An upload failed', error }, 'info');
        // Credentials expire: retry a refused upload with new ones.
        const isRepeated = error?.Code === 'AccessDenied' && attempt < MOST_ATTEMPTS;
        if (isRepeated) void this.initCos().then(() => this.uploadFile(file, callbacks, attempt + 1));
        callbacks.error(error, isRepeated);
      },
    );
  }

  uploadFileToMaterialCenter(type: MaterialType, data: MaterialRecord) {
    return entranceHttp.post('user/qv.big_class.user.upload_courseware', { token: this.token, type, data });
  }

  uploadFileNoBinding(name: string, size: number, address: string, type: MaterialType) {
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

function createStorage({ credentials, startTime, expiredTime }: StorageToken): Promise<FileStorage> {
  return openCloud(entranceIpc).createStorage({
    getAuthorization(_options, callback) {
      if (!credentials) {
        entranceIpc.consoleLog('credentials invalid');
        return;
      }
      callback({
        TmpSecretId: credentials.tmpSecretId,
        TmpSecretKey: credentials.tmpSecretKey,
        XCosSecurityToken: credentials.sessionToken,
        StartTime: startTime,
        ExpiredTime: expiredTime,
      });
    },
  });
}
