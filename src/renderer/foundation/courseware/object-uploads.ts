import type { FileStorage, StorageCredentials, StorageError } from '@platform/storage';
import type { Cloud } from '../cloud';
import { patiently } from '../http';
import { getFileExtension } from '../utilities/text';

/** The platform's answer with temporary credentials. */
export interface StorageToken {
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

interface UploadCallbacks {
  /** `percent` runs from 0 to 1. */
  progress?: (progress: { percent: number }) => void;
  success: (address: string) => void;
  /** Called for every failed attempt, also for one that is repeated and may then succeed. */
  error: (reason: unknown, isRepeated: boolean) => void;
}

export interface UploadOptions extends UploadCallbacks {
  /** Below the folder of the user or shop; usually made of time and name. */
  key?: string;
  /** Waits for a lost connection, for minutes if need be. */
  isPatient?: boolean;
  signal?: AbortSignal;
}

export interface UploadSource {
  cloud(): Pick<Cloud, 'createStorage'>;
  askToken(): Promise<StorageToken>;
  /** Where this user's or shop's files begin: "big_class/shop1". */
  folder(): string;
  log(record: unknown): void;
}

const MOST_ATTEMPTS = 3;
const DEFAULT_REGION = 'ap-shanghai';
/** Credentials are renewed this long before they end: an upload takes its time. */
const RENEWAL_SECONDS = 60;

/** Uploads into the object storage, with credentials that are asked for when they are needed. */
export class ObjectUploads {
  private storage: FileStorage | undefined;
  private bucket = '';
  private region = '';
  private credentials: StorageCredentials | undefined;

  constructor(private readonly source: UploadSource) {}

  private get isExpired(): boolean {
    return !this.credentials || this.credentials.ExpiredTime - RENEWAL_SECONDS < Date.now() / 1000;
  }

  /** They may end before a large file has arrived. */
  private async authorize(): Promise<StorageCredentials> {
    if (this.isExpired) await this.renew();
    return this.credentials!;
  }

  /** Fresh credentials. A failure leaves what was there. */
  async renew({ isPatient, signal }: Pick<UploadOptions, 'isPatient' | 'signal'> = {}): Promise<void> {
    const ask = () => this.source.askToken();
    try {
      const answer = await (isPatient ? patiently(ask, signal) : ask());
      const { credentials } = answer;
      if (!credentials) throw new Error('The storage gave no credentials');
      this.credentials = {
        TmpSecretId: credentials.tmpSecretId,
        TmpSecretKey: credentials.tmpSecretKey,
        XCosSecurityToken: credentials.sessionToken,
        StartTime: answer.startTime,
        ExpiredTime: answer.expiredTime,
      };
      this.storage ??= await this.source.cloud().createStorage({
        getAuthorization: (_options, callback) => void this.authorize().then(callback),
      });
      this.bucket = `${answer.cos_bucket}-${answer.cos_app_id}`;
      this.region = answer.cos_region === null ? DEFAULT_REGION : answer.cos_region;
    } catch (error) {
      this.source.log(error);
    }
  }

  async uploadFile(file: UploadFile, options: UploadOptions, attempt = 1): Promise<void> {
    if (!this.storage || this.isExpired) await this.renew(options);
    if (!this.storage) {
      options.error(new Error('The storage gave no credentials'), false);
      return;
    }
    const name = file.md5 ? `${file.md5}.${getFileExtension(file.name)}` : file.name;
    const { key = `file/${Date.now()}/${name}`, progress: onProgress, isPatient, signal } = options;
    this.storage.putObject(
      {
        Bucket: this.bucket,
        Region: this.region,
        Key: `${this.source.folder()}/${key}`,
        Body: file,
        onProgress,
        isPatient,
        signal,
      },
      (error, stored) => {
        if (stored) {
          options.success(stored.Location.includes('http') ? stored.Location : `http://${stored.Location}`);
        } else void this.fail(error, file, options, attempt);
      },
    );
  }

  private async fail(
    error: StorageError | null,
    file: UploadFile,
    options: UploadOptions,
    attempt: number,
  ): Promise<void> {
    this.source.log({ message: 'An upload failed', error });
    // A refusal means old credentials: once more with new ones.
    const isRepeated = error?.Code === 'AccessDenied' && attempt < MOST_ATTEMPTS;
    options.error(error, isRepeated);
    if (!isRepeated) return;
    await this.renew(options);
    await this.uploadFile(file, options, attempt + 1);
  }
}
