/** The package has no types of its own: what is used of its browser build. */
declare module 'ali-oss/dist/aliyun-oss-sdk.min.js' {
  /** How far an upload in parts is. */
  export interface Checkpoint {
    uploadId: string;
  }
  export default class OSS {
    constructor(options: {
      accessKeyId: string;
      accessKeySecret: string;
      stsToken: string;
      bucket: string;
      region: string;
      endpoint: string;
      secure: boolean;
      authorizationV4: boolean;
      timeout: number;
      retryMax: number;
    });
    put(key: string, file: Blob): Promise<unknown>;
    multipartUpload(
      key: string,
      file: Blob,
      options: {
        /** Goes on with an upload. */
        checkpoint?: Checkpoint;
        progress?: (fraction: number, checkpoint?: Checkpoint) => void;
      },
    ): Promise<unknown>;
    /** Ends running uploads in parts. */
    cancel(): void;
    generateObjectUrl(key: string): string;
  }
}
