import { leaveTrace } from '@foundation/http';
import { publicClassIpc } from '../../bridge';
import { ownUserId } from '../../store';
import { ownLive } from '../api';
import type { MaterialKind } from './material-kinds';

/** The part of an upload that the storage has taken. */
export interface StoredMaterial {
  address: string;
  /** Of a film. */
  cover: string;
  videoId: string;
  /** Of sound and films. */
  seconds: number;
}

/** An upload that the live's library doesn't have yet. */
export interface KeptUpload<Kind extends string = MaterialKind> {
  key: string;
  kind: Kind;
  aliveId: string;
  userId: string;
  startedAt: number;
  name: string;
  bytes: number;
  /** The file itself, until the storage has it. */
  file?: File;
  stored?: StoredMaterial;
  /** Ids of the library before this upload was first registered there, where its list tells no addresses. */
  listedBefore?: string[];
}

export interface UploadKeeper {
  all(): Promise<KeptUpload<string>[]>;
  find(key: string): Promise<KeptUpload<string> | undefined>;
  put(upload: KeptUpload<string>): Promise<void>;
  remove(key: string): Promise<void>;
}

/** Age at which an unfinished upload is given up. */
const LONGEST_KEPT_MS = 7 * 24 * 60 * 60_000;

export const uploadOf = <Kind extends string>(kind: Kind, file: File): KeptUpload<Kind> => ({
  key: crypto.randomUUID(),
  kind,
  aliveId: ownLive().alive_id,
  userId: ownUserId(),
  startedAt: Date.now(),
  name: file.name,
  bytes: file.size,
  file,
});

/** The uploads of one service. What the disk refuses goes on all the same, but not in another window. */
export class KeptUploads<Kind extends string> {
  constructor(
    private readonly keeper: UploadKeeper,
    private readonly kinds: readonly Kind[],
  ) {}

  /** Unfinished uploads of earlier windows of this live. */
  async left(): Promise<KeptUpload<Kind>[]> {
    const all: KeptUpload<string>[] = await this.keeper.all().catch((error) => {
      publicClassIpc.consoleLog(error, 'warn');
      return [];
    });
    const [aliveId, userId] = [ownLive().alive_id, ownUserId()];
    return all.filter((upload): upload is KeptUpload<Kind> => {
      const isOld = Date.now() - upload.startedAt > LONGEST_KEPT_MS;
      if (isOld) this.remove(upload.key);
      const isOwn = upload.aliveId === aliveId && upload.userId === userId;
      return !isOld && isOwn && this.kinds.some((kind) => kind === upload.kind);
    });
  }

  /** Settled once the disk has it. */
  put(upload: KeptUpload<Kind>): Promise<void> {
    return this.keeper.put(upload).catch(publicClassIpc.logFailure);
  }

  /** The upload's copy on the disk: the chosen file may be saved anew or moved away before the storage has it. */
  async fileOf({ key, file }: KeptUpload<Kind>): Promise<File> {
    const kept = await this.keeper.find(key).catch(leaveTrace);
    if (kept?.file) return kept.file;
    if (!file) throw new Error('The file is no longer there');
    // Rejects at once when it has gone: a transfer would take that for a lost line.
    await file.slice(0, 1).arrayBuffer();
    return file;
  }

  remove(key: string): void {
    this.keeper.remove(key).catch(publicClassIpc.logFailure);
  }
}

const DATABASE = 'live-uploads';
const UPLOADS = 'uploads';

const answerOf = <Answer>(request: IDBRequest<Answer>) =>
  new Promise<Answer>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE);
  request.onupgradeneeded = () => request.result.createObjectStore(UPLOADS, { keyPath: 'key' });
  return answerOf(request);
}

/** Keeps uploads with their files on this computer, so that they go on after the window was closed. */
export function createUploadKeeper(): UploadKeeper {
  let database: Promise<IDBDatabase> | undefined;
  async function ask<Answer>(
    mode: IDBTransactionMode,
    action: (uploads: IDBObjectStore) => IDBRequest<Answer>,
  ): Promise<Answer> {
    const transaction = (await (database ??= openDatabase())).transaction(UPLOADS, mode);
    const end = new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    const [answer] = await Promise.all([answerOf(action(transaction.objectStore(UPLOADS))), end]);
    return answer;
  }
  return {
    all: () => ask('readonly', (uploads) => uploads.getAll()),
    find: (key) => ask('readonly', (uploads) => uploads.get(key)),
    put: async (upload) => void (await ask('readwrite', (uploads) => uploads.put(upload))),
    remove: (key) => ask('readwrite', (uploads) => uploads.delete(key)),
  };
}
