import type { Size } from '@common/geometry';
import type { CopyOrder } from './copy-worker';
import CopyWorker from './copy-worker?worker';

/** The largest pictures take some seconds on a busy computer. */
const LONGEST_MS = 60_000;

/** The page's side of the worker that copies pictures, one at a time. */
export class PictureCopier {
  private worker: Worker | undefined;
  private timer?: ReturnType<typeof setTimeout>;

  /** Empty when the worker can't start, or not decode the file. Rejects when it gives no answer. */
  copy(file: Blob, size: Size): Promise<ImageBitmap | undefined> {
    return new Promise((resolve, reject) => {
      const worker = this.start();
      if (!worker) return resolve(undefined);
      this.timer = setTimeout(() => {
        this.end();
        reject(new Error('The picture takes too long'));
      }, LONGEST_MS);
      worker.onmessage = ({ data }: MessageEvent<ImageBitmap | undefined>) => {
        clearTimeout(this.timer);
        resolve(data);
      };
      worker.onerror = () => {
        this.end();
        resolve(undefined);
      };
      worker.postMessage({ file, size } satisfies CopyOrder);
    });
  }

  private start(): Worker | undefined {
    try {
      return (this.worker ??= new CopyWorker());
    } catch {
      return undefined;
    }
  }

  end(): void {
    clearTimeout(this.timer);
    this.worker?.terminate();
    this.worker = undefined;
  }
}
