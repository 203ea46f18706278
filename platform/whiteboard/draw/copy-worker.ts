import type { Size } from '@common/geometry';

export interface CopyOrder {
  file: Blob;
  size: Size;
}

/** Makes a small copy of a picture. Decoded in the page, a large one would stop it. Empty: it can't be decoded. */
self.onmessage = async ({ data: { file, size } }: MessageEvent<CopyOrder>) => {
  const copy = await createImageBitmap(file, {
    resizeWidth: size.width,
    resizeHeight: size.height,
    resizeQuality: 'medium',
  }).catch(() => undefined);
  self.postMessage(copy, { transfer: copy ? [copy] : [] });
};
