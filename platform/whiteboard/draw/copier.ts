import type { Size } from '@common/geometry';
import type { CopyOrder } from './copy-worker';
import CopyWorker from './copy-worker?worker';

/** The largest pictures take some seconds on a busy computer. */
const LONGEST_MS = 60_000;
/** Cameras leave it out, and pages show such a photo all the same. Other kinds of pictures pass over it. */
const END_OF_JPEG = new Uint8Array([0xff, 0xd9]);

const withEnd = (file: Blob): Blob => new Blob([file, END_OF_JPEG]);

/** Whether a file that looks like a picture is one. Pages load it in either case, and paint nothing. */
export const canBeDecoded = (file: Blob): Promise<boolean> =>
  createImageBitmap(withEnd(file), 0, 0, 1, 1).then(
    (pixel) => {
      pixel.close();
      return true;
    },
    () => false,
  );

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
      worker.postMessage({ file: withEnd(file), size } satisfies CopyOrder);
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
