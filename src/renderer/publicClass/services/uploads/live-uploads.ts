import type { Cloud } from '@foundation/cloud';
import { ObjectUploads, type UploadFile } from '@foundation/courseware/object-uploads';
import { publicClassIpc } from '../../bridge';
import { ownLive, shopCommands } from '../api';

/** The storage's fast road, whichever region the files lie in. */
const REGION = 'accelerate';

/** `uploads`: files of the live into the object storage. */
export class LiveUploads {
  private readonly objects: ObjectUploads;

  constructor(cloud: Pick<Cloud, 'createStorage'>) {
    this.objects = new ObjectUploads({
      cloud: () => cloud,
      askToken: async () => ({ ...(await shopCommands.getUploadToken()), cos_region: REGION }),
      folder: () => `public_class/${ownLive().app_id}`,
      log: (record) => publicClassIpc.consoleLog(record, 'info'),
    });
  }

  /** Address of the stored file. `progress` runs from 0 to 1. */
  upload(file: UploadFile, progress?: (fraction: number) => void): Promise<string> {
    return new Promise((resolve, reject) => {
      void this.objects
        .uploadFile(file, {
          progress: ({ percent }) => progress?.(percent),
          success: resolve,
          error: (reason, isRepeated) => void (isRepeated || reject(reason as Error)),
        })
        .catch(reject);
    });
  }
}
