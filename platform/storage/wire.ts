/** PUT, GET and HEAD `/local/storage/<bucket>/<key>`; a PUT answers `StoredObject`. */
export const STORAGE_PATH = '/local/storage';
/** The credentials' `XCosSecurityToken`. */
export const STORAGE_TOKEN_HEADER = 'x-storage-token';

/** HTTP status: the server's disk is full, and trying again does not help. */
export const STORAGE_FULL = 507;

/** Holds what `VideoUploader` sends; the signature for the upload is its token. */
export const VIDEO_BUCKET = 'video';

export interface StoredObject {
  /** Full address, readable at once. */
  Location: string;
}

export function storagePath(bucket: string, key: string): string {
  return [STORAGE_PATH, bucket, ...key.split('/').map(encodeURIComponent)].join('/');
}
