import type { Size } from '@common/geometry';

export interface CopyOrder {
  file: Blob;
  size: Size;
}

/** Cameras leave it out, and pages show such a photo all the same. Other kinds of pictures pass over it. */
const END_OF_JPEG = new Uint8Array([0xff, 0xd9]);

/** Makes a small copy of a picture. Decoded in the page, a large one would stop it. Empty: it can't be decoded. */
self.onmessage = async ({ data: { file, size } }: MessageEvent<CopyOrder>) => {
  const copy = await createImageBitmap(new Blob([file, END_OF_JPEG]), {
    resizeWidth: size.width,
    resizeHeight: size.height,
    resizeQuality: 'medium',
  }).catch(() => undefined);
  self.postMessage(copy, { transfer: copy ? [copy] : [] });
};
