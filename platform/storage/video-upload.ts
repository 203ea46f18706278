import type { VideoUpload } from './contract';
import { askCredentials } from './credentials';
import { transfer } from './transfer';
import { STORAGE_TOKEN_HEADER, storagePath, VIDEO_BUCKET, type StoredObject } from './wire';

const SLICE_BYTES = 4 * 1024 * 1024;

/** What the material library finds as `qcVideo.ugcUploader`. */
export class VideoUploader {
  constructor(private readonly server: string) {}

  start(upload: VideoUpload): void {
    this.send(upload).then(
      (result) => upload.finish(result),
      (error) => upload.error({ message: error instanceof Error ? error.message : String(error) }),
    );
  }

  private async send(upload: VideoUpload) {
    const { videoFile } = upload;
    const signature = await askCredentials<string>(
      (callback) => upload.getSignature(callback),
      new Error('No signature for the upload'),
    );
    const fileId = await fingerprint(videoFile, (shacurr) => upload.progress?.({ shacurr, curr: 0 }));
    const { Location }: StoredObject = await transfer({
      method: 'PUT',
      address: this.server + storagePath(VIDEO_BUCKET, `${fileId}.mp4`),
      headers: { [STORAGE_TOKEN_HEADER]: signature },
      body: videoFile,
      onProgress: (curr) => upload.progress?.({ shacurr: 1, curr }),
    });
    return { videoUrl: Location, fileId };
  }
}

/**
 * Digest of the whole file, read piece by piece. Each upload gets its own, because the same film may belong
 * to several people.
 */
async function fingerprint(file: Blob, onProgress: (fraction: number) => void): Promise<string> {
  const { default: SparkMD5 } = await import('spark-md5');
  const hash = new SparkMD5.ArrayBuffer();
  hash.append(crypto.getRandomValues(new Uint8Array(16)).buffer);
  for (let start = 0; start < file.size; start += SLICE_BYTES) {
    hash.append(await file.slice(start, start + SLICE_BYTES).arrayBuffer());
    onProgress(Math.min(1, (start + SLICE_BYTES) / file.size));
  }
  return hash.end();
}
