import type { MaterialKind } from './material-kinds';

/** What the storage has already taken of an upload. */
export interface StoredMaterial {
  address: string;
  /** Of a film. */
  cover: string;
  videoId: string;
  /** Of sound and films. */
  seconds: number;
}

/** An upload that the library doesn't have yet. */
export interface KeptUpload {
  key: string;
  kind: MaterialKind;
  aliveId: string;
  userId: string;
  startedAt: number;
  name: string;
  bytes: number;
  /** Until the storage has it. */
  file?: File;
  stored?: StoredMaterial;
}

export interface UploadKeeper {
  all(): Promise<KeptUpload[]>;
  put(upload: KeptUpload): Promise<void>;
  remove(key: string): Promise<void>;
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
    return answerOf(action(transaction.objectStore(UPLOADS)));
  }
  return {
    all: () => ask('readonly', (uploads) => uploads.getAll()),
    put: async (upload) => void (await ask('readwrite', (uploads) => uploads.put(upload))),
    remove: (key) => ask('readwrite', (uploads) => uploads.delete(key)),
  };
}
