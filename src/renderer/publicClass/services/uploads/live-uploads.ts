/*
 * Brings files of the live into one of two object storages, and films into a video storage.
 * `store` names the file through `placeOf` and then follows the room's `storage_switch`: 1 leads
 * to the second storage with credentials fetched for this upload, any other value to the usual
 * one. `upload` goes to the usual storage without choosing a key. Both ways to the usual storage
 * meet in `toUsual`, which turns the callbacks of `ObjectUploads` into a promise.
 */
import type { Cloud } from '@foundation/cloud';
import { ObjectUploads, type UploadFile } from '@foundation/courseware/object-uploads';
import { patiently } from '@foundation/http';
import { publicClassIpc } from '../../bridge';
import { ownUserId, useRoomModule } from '../../store';
import { ownLive, shopCommands } from '../api';

/** The storage's fast road, whichever region the files lie in. */
const REGION = 'accelerate';

const USUAL_MODULE = 'pcAliveRoom';
const LONGEST_MODULE = 40;
/**
 * Compared as written, so `png` is a picture here and `PNG` is not.
 */
const PICTURES = ['jpg', 'jpeg', 'jfif', 'png', 'gif', 'bmp'];
const SOUND = 'mp3';

interface StoreOptions {
  /** Begins the name of the stored file. */
  module?: string;
  /** 0 to 1. */
  progress?: (fraction: number) => void;
  signal?: AbortSignal;
}

type LiveCloud = Pick<Cloud, 'createStorage' | 'createSecondStorage' | 'createVideoUploader'>;

/** The suffix of a file's name. */
export const suffixOf = (name: string) => /\.([^.]*)$/.exec(name)?.[1] ?? '';

/**
 * The name carries module, user and a random part, as in `pcAliveRoom-u_me-1a2b3c4d`, in Base64.
 * The random part keeps two files of the same name apart.
 */
function placeOf(fileName: string, module: string): { folder: string; name: string } {
  const suffix = suffixOf(fileName);
  const folder = PICTURES.includes(suffix) ? 'image' : suffix === SOUND ? 'audio' : 'file';
  const random = crypto.randomUUID().slice(0, 8);
  const code = btoa(`${module.slice(0, LONGEST_MODULE)}-${ownUserId()}-${random}`);
  // `+`, `/` and `=` have a meaning in addresses, and a `/` would also open another folder in the
  // key.
  const name = code.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
  return { folder, name: `${name}.${suffix}` };
}

/** `uploads`: files of the live into the storages. */
export class LiveUploads {
  private readonly objects: ObjectUploads;

  constructor(private readonly cloud: LiveCloud) {
    this.objects = new ObjectUploads({
      cloud: () => cloud,
      askToken: async () => ({ ...(await shopCommands.getUploadToken()), cos_region: REGION }),
      // Asked for as a function, so the live is looked up when the folder is needed and not when
      // this object is made.
      folder: () => `public_class/${ownLive().app_id}`,
      log: (record) => publicClassIpc.consoleLog(record, 'info'),
    });
  }

  /** Address of the stored file. */
  upload(
    file: UploadFile,
    options: Pick<StoreOptions, 'progress'> & { isPatient?: boolean } = {},
  ): Promise<string> {
    return this.toUsual(file, options);
  }

  /** The same for what belongs to the live, into the storage that the live names. */
  async store(file: File, { module = USUAL_MODULE, ...options }: StoreOptions = {}): Promise<string> {
    const { folder, name } = placeOf(file.name, module);
    const key = `${folder}/${name}`;
    const room = useRoomModule().originRoomInfo;
    // The key goes without `public_class/…` here, because `objects` has its own `folder`; the
    // second storage below needs the whole key.
    if (room.storage_switch !== 1) {
      return this.toUsual(file, { ...options, key, isPatient: true });
    }
    const { AccessKeyId, AccessKeySecret, SecurityToken } = await patiently(
      () => shopCommands.getSts(),
      options.signal,
    );
    // Checked before the storage is created, so that an answer without a token fails here and not
    // in the middle of a transfer.
    if (!SecurityToken) throw new Error('The storage gave no credentials');
    const storage = await this.cloud.createSecondStorage({
      accessKeyId: AccessKeyId,
      accessKeySecret: AccessKeySecret,
      stsToken: SecurityToken,
      bucket: room.oss_bucket ?? '',
      region: room.oss_region ?? '',
      endpoint: room.oss_endpoint ?? '',
    });
    const wholeKey = `public_class/${ownLive().app_id}/${key}`;
    const { url } =
      folder === 'image'
        ? await storage.put(wholeKey, file)
        : await storage.multipartUpload(wholeKey, file, options);
    return url;
  }

  /** Films have a storage of their own, which makes them playable everywhere. */
  async storeFilm(file: File, { progress, signal }: Omit<StoreOptions, 'module'>) {
    const films = await this.cloud.createVideoUploader();
    // Fetches a new signature at each call, and waits for the line if there is none.
    const getSignature = async () => (await patiently(() => shopCommands.getSignature(), signal)).signature;
    return films.upload({ file, getSignature, onProgress: progress, signal });
  }

  private toUsual(
    file: UploadFile,
    { progress, ...options }: Omit<StoreOptions, 'module'> & { key?: string; isPatient?: boolean },
  ): Promise<string> {
    return new Promise((resolve, reject) => {
      void this.objects
        .uploadFile(file, {
          ...options,
          progress: ({ percent }) => progress?.(percent),
          success: resolve,
          // A repeated error leaves the promise as it is; any other one rejects it.
          error: (reason, isRepeated) => void (isRepeated || reject(reason as Error)),
        })
        .catch(reject);
    });
  }
}
