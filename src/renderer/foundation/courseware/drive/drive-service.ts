import type { MaterialType } from '../kinds';
import type { UploadCallbacks, UploadFile } from '../object-uploads';
import type { DriveSummary, ListedFiles, MaterialRecord } from '../records';

/** What the views of a drive need of their page's courseware service. */
export interface DriveService {
  initCos(): Promise<void>;
  uploadFile(file: UploadFile, callbacks: UploadCallbacks): Promise<void>;
  /** Users with a bound phone keep their files in the material centre, which has commands of its own. */
  getBindPhoneStatus(): boolean;
  uploadFileToMaterialCenter(type: MaterialType, data: MaterialRecord): Promise<unknown>;
  transcodeFile(file: Pick<File, 'name' | 'size'>, address: string, type: MaterialType): Promise<unknown>;
  getPersonalUploadedFiles(
    keyword: string,
    uploadCount: number,
    page: number,
    pageSize: number,
  ): Promise<ListedFiles>;
  getSummary(): Promise<DriveSummary>;
  deleteFile(ids: string | string[]): Promise<unknown>;
  renameFile(id: string, title: string): Promise<unknown>;
}
