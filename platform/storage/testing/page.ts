/*
 * Brings the different storage classes into one shape, `Way`, so that tests in Node can choose one
 * by name and run it in the browser. `usual` turns the callback classes into promises, and
 * `second` fits those that already return them. `follow` runs an upload, gathers its progress and
 * fetches the file back, turning a failure into plain data. `cancel` acts on the controller that
 * `uploadInVain` set last, so it has to be called while that upload runs.
 */
import { ObjectStorage, SecondProviderStorage, VideoUploader } from '../index';
import { AliyunStorage } from '../aliyun';
import type { FileStorage, StorageCredentials, StorageError } from '../contract';
import { TencentStorage } from '../tencent';
import { STORAGE_PATH } from '../wire';

/** The platform's answer with credentials. */
interface Grant {
  cos_bucket: string;
  cos_app_id: string;
  credentials: { tmpSecretId: string; tmpSecretKey: string; sessionToken: string };
  startTime: number;
  expiredTime: number;
}

type Tell = (fraction: number) => void;
/**
 * Resolves with an address from which the file can be read back, and rejects with the provider's
 * own error.
 */
type Way = (
  server: string,
  grant: Grant,
  key: string,
  file: File,
  tell: Tell,
  signal?: AbortSignal,
) => Promise<{ url: string }>;

/**
 * A bucket `files` with app id `12` gives `files-12`.
 */
const bucketOf = ({ cos_bucket, cos_app_id }: Grant) => `${cos_bucket}-${cos_app_id}`;

const usual =
  (
    Storage: typeof ObjectStorage | typeof TencentStorage,
    operation: keyof FileStorage,
    isPatient = false,
  ): Way =>
  (server, grant, key, file, tell, signal) => {
    const credentials: StorageCredentials = {
      TmpSecretId: grant.credentials.tmpSecretId,
      TmpSecretKey: grant.credentials.tmpSecretKey,
      XCosSecurityToken: grant.credentials.sessionToken,
      StartTime: grant.startTime,
      ExpiredTime: grant.expiredTime,
    };
    // Gives the same credentials however often it is asked, so an ended grant stays ended until
    // the test passes a new one.
    const storage = new Storage({ server, getAuthorization: (_options, answer) => answer(credentials) });
    const place = { Bucket: bucketOf(grant), Region: 'ap-shanghai', Key: key };
    const target = { ...place, Body: file, isPatient, signal };
    // The callback has either an error or a stored object; the latter decides.
    return new Promise((resolve, reject) =>
      storage[operation]({ ...target, onProgress: ({ percent }) => tell(percent) }, (error, stored) =>
        stored ? resolve({ url: stored.Location }) : reject(error),
      ),
    );
  };

const second =
  (Storage: typeof SecondProviderStorage | typeof AliyunStorage): Way =>
  (server, grant, key, file, tell, signal) => {
    // `endpoint` uses `localhost` because a bucket's name can stand before it in a host, which an
    // IP address does not allow.
    const storage = new Storage({
      server,
      accessKeyId: grant.credentials.tmpSecretId,
      accessKeySecret: grant.credentials.tmpSecretKey,
      stsToken: grant.credentials.sessionToken,
      bucket: bucketOf(grant),
      region: 'oss-cn-shanghai',
      endpoint: server.replace('127.0.0.1', 'localhost'),
    });
    // Aliyun names the bucket in the host alone.
    const folder = Storage === AliyunStorage ? `${STORAGE_PATH.slice(1)}/${bucketOf(grant)}/` : '';
    return storage.multipartUpload(folder + key, file, { progress: tell, signal });
  };

/**
 * `satisfies` checks each entry yet keeps the literal names, from which `WayName` is made.
 */
const WAYS = {
  'the platform': usual(ObjectStorage, 'putObject'),
  'Tencent Cloud': usual(TencentStorage, 'putObject'),
  'Tencent Cloud, patiently': usual(TencentStorage, 'putObject', true),
  'Tencent Cloud, in slices': usual(TencentStorage, 'sliceUploadFile'),
  'the second provider on the platform': second(SecondProviderStorage),
  Aliyun: second(AliyunStorage),
} satisfies Record<string, Way>;

export type WayName = keyof typeof WAYS;

/** Uploads a text of `size` characters and reads it back. */
export function upload(way: WayName, server: string, grant: Grant, key: string, size: number) {
  // One byte for each character, so `size` can be compared with the length of the text read back.
  const file = new File(['x'.repeat(size)], '课件 1.txt', { type: 'text/plain' });
  return follow((tell) => WAYS[way](server, grant, key, file, tell));
}

let cancelled = new AbortController();
/**
 * Looks the controller up when called, so it reaches the current upload and not the first one.
 */
export const cancel = () => cancelled.abort();

/** How an upload ends that is cancelled on its way. */
export async function uploadInVain(way: WayName, server: string, grant: Grant, key: string) {
  // An aborted controller stays aborted, so each upload needs a new one.
  cancelled = new AbortController();
  const file = new File(['x'.repeat(2_000_000)], 'notes.txt');
  const upload = WAYS[way](server, grant, key, file, () => {}, cancelled.signal);
  return upload.then(
    () => 'stored',
    () => 'failed',
  );
}

/** The last signature stays. */
export function uploadFilm(server: string, signatures: readonly string[], size: number) {
  const left = [...signatures];
  // With signatures a and b the first call gives a and all later ones b. The list is a copy, so
  // the caller's stays whole.
  const getSignature = async () => (left.length > 1 ? left.shift()! : left[0]!);
  const file = new Blob(['x'.repeat(size)]);
  return follow(async (onProgress) => {
    const { videoUrl } = await new VideoUploader(server).upload({ file, getSignature, onProgress });
    return { url: videoUrl };
  });
}

async function follow(send: (tell: Tell) => Promise<{ url: string }>) {
  const progress: number[] = [];
  try {
    const { url } = await send((fraction) => progress.push(fraction));
    const stored = await fetch(url);
    return { progress, type: stored.headers.get('content-type'), size: (await stored.text()).length };
  } catch (error) {
    // An `Error` keeps its message out of a spread, so of a `TransferError` only `status` is left.
    // A failed read back ends here too.
    return { progress, error: { ...(error as StorageError) } };
  }
}
