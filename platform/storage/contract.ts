import type { StoredObject } from './wire';

/** The file storage as drive, rooms and lives use it; a cloud's SDK can take its place. */

/** Temporary; the server refuses them after `ExpiredTime` (seconds). */
export interface StorageCredentials {
  TmpSecretId: string;
  TmpSecretKey: string;
  XCosSecurityToken: string;
  StartTime: number;
  ExpiredTime: number;
}

export interface ObjectStorageOptions {
  /** Origin of the server behind the client: "http://127.0.0.1:1234". */
  server: string;
  /** Asked before every upload. Not calling back in time fails the upload. */
  getAuthorization(options: object, callback: (credentials: StorageCredentials) => void): void;
}

export interface PutOptions {
  Bucket: string;
  Region: string;
  Key: string;
  Body: Blob | BufferSource;
  /** `percent` runs from 0 to 1. */
  onProgress?: (progress: { percent: number }) => void;
  /** Waits for a lost connection, for minutes if need be. */
  isPatient?: boolean;
  signal?: AbortSignal;
}

export type SliceOptions = PutOptions & { SliceSize?: number };

export interface StorageError {
  /** 0 without an answer. */
  statusCode: number;
  Code: string;
  error: { Code: string };
  message: string;
}

/** Called once, never in the turn of the call. */
export type PutCallback = (error: StorageError | null, data?: StoredObject) => void;

export interface FileStorage {
  putObject(options: PutOptions, callback: PutCallback): void;
  sliceUploadFile(options: SliceOptions, callback: PutCallback): void;
}

export interface SecondProviderOptions {
  /** Origin of the server behind the client. */
  server: string;
  accessKeyId: string;
  accessKeySecret: string;
  stsToken: string;
  bucket: string;
  region: string;
  endpoint: string;
}

export interface SecondPutOptions {
  progress?: (fraction: number) => void;
  signal?: AbortSignal;
}

export interface SecondStorage {
  put(key: string, file: Blob): Promise<{ name: string; url: string }>;
  multipartUpload(
    key: string,
    file: Blob,
    options?: SecondPutOptions,
  ): Promise<{ name: string; url: string }>;
}

export interface VideoUpload {
  file: Blob;
  /** Allows the upload; asked again when it has ended before the film has arrived. */
  getSignature(): Promise<string>;
  /** 0 to 1. */
  onProgress?: (fraction: number) => void;
  signal?: AbortSignal;
}

export interface VideoStorage {
  upload(order: VideoUpload): Promise<{ videoUrl: string; fileId: string }>;
}
