/*
 * Turns the pictures and stencils of a PDF page into PNG files. Pictures with one bit per pixel
 * and stencils are first widened to four bytes per pixel; other pictures go to the encoder as they
 * are.
 */
import { encodePng } from './png';

interface PdfImage {
  width: number;
  height: number;
  data: Uint8Array | Uint8ClampedArray;
}

const [ONE_BIT, WITH_TRANSPARENCY] = [1, 3];

/** Bits to pixels: each bit takes one of two colours with their opacity. */
function paintBits({ width, height, data }: PdfImage, zero: number[], one: number[]): Uint8Array {
  const pixels = new Uint8Array(width * height * 4);
  // Rows are padded to whole bytes: a width of 10 takes 2 bytes.
  const stride = (width + 7) >> 3;
  for (let row = 0, pixel = 0; row < height; row++) {
    for (let column = 0; column < width; column++, pixel += 4) {
      // The highest bit is the leftmost pixel: column 10 lies in byte 1, shifted right by 5.
      const bit = (data[row * stride + (column >> 3)]! >> (7 - (column & 7))) & 1;
      pixels.set(bit ? one : zero, pixel);
    }
  }
  return pixels;
}

export function imagePng(image: PdfImage & { kind: number }): Promise<Buffer> {
  const { width, height, kind, data } = image;
  if (kind === ONE_BIT)
    return encodePng(paintBits(image, [0, 0, 0, 255], [255, 255, 255, 255]), width, height, 4);
  return encodePng(data, width, height, kind === WITH_TRANSPARENCY ? 4 : 3);
}

/** A stencil: its zeros are painted in the current colour. */
export function maskPng(mask: PdfImage, colour: string): Promise<Buffer> {
  // A colour that isn't # with six hex digits becomes black.
  const value = /^#[\da-f]{6}$/i.test(colour) ? parseInt(colour.slice(1), 16) : 0;
  const paint = [value >> 16, (value >> 8) & 255, value & 255, 255];
  return encodePng(paintBits(mask, paint, [0, 0, 0, 0]), mask.width, mask.height, 4);
}
