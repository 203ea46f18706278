/*
 * Sends a video in parts to a random name in the video bucket, and answers the address it lies at
 * together with that name.
 */
import type { VideoStorage, VideoUpload } from './contract';
import { transferInParts } from './parts';
import { STORAGE_TOKEN_HEADER, storagePath, VIDEO_BUCKET } from './wire';

/** Films of lives, of any length. */
export class VideoUploader implements VideoStorage {
  constructor(private readonly server: string) {}

  async upload({ file, getSignature, onProgress, signal }: VideoUpload) {
    const fileId = crypto.randomUUID().replaceAll('-', '');
    const videoUrl = this.server + storagePath(VIDEO_BUCKET, `${fileId}.mp4`);
    // The signature is fetched when the transfer calls this, not before, and goes out as the
    // storage token header.
    const authorize = async () => ({ [STORAGE_TOKEN_HEADER]: await getSignature() });
    await transferInParts({ address: videoUrl, body: file, authorize, onProgress, signal });
    return { videoUrl, fileId };
  }
}
