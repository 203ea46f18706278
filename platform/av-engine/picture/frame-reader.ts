/*
 * Turns a camera frame into packed pixels, mirrored on request. Frames in a known format whose
 * visible part has the display size are copied as bytes and converted here, by planes or by packed
 * colours; others go through a canvas. The pixels, the bytes and the canvas are kept from one
 * frame to the next. So a result is valid only until the next read, and reads must not overlap,
 * since the bytes are filled across an await.
 */
import { fitting, OPAQUE, type Pixels } from './pixels';

/** Factors from brightness and two colour differences to colours: of 256, for red, green twice, and blue. */
interface Matrix {
  black: number;
  /**
   * Stretches brightness above black to the full range: with 298 and black 16, a byte of 235 gives
   * 298 × 219 = 65262, which is 255 after rounding and division by 256.
   */
  light: number;
  parts: readonly [number, number, number, number];
}

/** By the name of the frame's own matrix; cameras mostly name none. */
const MATRICES: Record<'limited' | 'full', Record<'usual' | 'bt709', Matrix>> = {
  limited: {
    usual: { black: 16, light: 298, parts: [409, 100, 208, 516] },
    bt709: { black: 16, light: 298, parts: [459, 55, 136, 541] },
  },
  full: {
    usual: { black: 0, light: 256, parts: [359, 88, 183, 454] },
    bt709: { black: 0, light: 256, parts: [403, 48, 120, 475] },
  },
};

const isReversed = (format: string) => format.startsWith('BGR');
/**
 * Strong colours overshoot: brightness 235 with a red difference of 112 comes to 434 under the
 * usual limited matrix. Unlimited, the extra bits would spill into the neighbouring channel.
 */
const limit = (value: number) => (value < 0 ? 0 : value > 255 ? 255 : value);

/**
 * Makes pixels of camera frames. Drawing a frame on a canvas does the same, but takes fresh memory for each and, without
 * a graphics card, several times as long.
 */
export class FrameReader {
  private pixels: Pixels | undefined;
  private bytes = new Uint8Array(0);
  private canvas: OffscreenCanvasRenderingContext2D | undefined;

  async read(frame: VideoFrame, isMirrored: boolean): Promise<Pixels> {
    const { displayWidth: width, displayHeight: height, visibleRect, format } = frame;
    const pixels = (this.pixels = fitting(this.pixels, width, height));
    // The bytes are copied unscaled, so they fit the pixels only if both sizes agree.
    const isWhole = visibleRect?.width === width && visibleRect.height === height;
    if (!isWhole || !format || !/^(I420|NV12|RGB|BGR)/.test(format))
      return this.draw(frame, pixels, isMirrored);

    const size = frame.allocationSize();
    if (this.bytes.length !== size) this.bytes = new Uint8Array(size);
    const planes = await frame.copyTo(this.bytes);
    if (planes.length === 1) this.readColours(planes[0]!, isReversed(format), pixels, isMirrored);
    else this.readPlanes(planes, frame.colorSpace, pixels, isMirrored);
    return pixels;
  }

  private readPlanes(
    [luma, first, second]: PlaneLayout[],
    { matrix, fullRange }: VideoColorSpace,
    { width, height, data }: Pixels,
    isMirrored: boolean,
  ): void {
    const { bytes } = this;
    // A frame that doesn't state its range counts as limited, and any matrix but bt709 as the
    // usual one.
    const { black, light, parts } =
      MATRICES[fullRange ? 'full' : 'limited'][matrix === 'bt709' ? 'bt709' : 'usual'];
    const [toRed, toGreen, alsoToGreen, toBlue] = parts;
    // The two differences stand in a plane each, or by turns in one.
    const step = second ? 1 : 2;
    // Mirrored rows are read forwards but written from their last pixel back.
    const [stepOut, begin] = isMirrored ? [-1, width - 1] : [1, 0];
    for (let y = 0; y < height; y++) {
      let from = luma!.offset + y * luma!.stride;
      // Colour has half the resolution both ways: rows 0 and 1 share a colour row, and the
      // differences are read anew only at even x.
      let blueAt = first!.offset + (y >> 1) * first!.stride;
      let redAt = second ? second.offset + (y >> 1) * second.stride : blueAt + 1;
      let to = y * width + begin;
      let [red, green, blue] = [0, 0, 0];
      for (let x = 0; x < width; x++, from++, to += stepOut) {
        if ((x & 1) === 0) {
          const [u, v] = [bytes[blueAt]! - 128, bytes[redAt]! - 128];
          // 128 is half of 256, so the later shift by 8 rounds instead of cutting off.
          red = toRed * v + 128;
          green = 128 - toGreen * u - alsoToGreen * v;
          blue = toBlue * u + 128;
          blueAt += step;
          redAt += step;
        }
        const base = light * (bytes[from]! - black);
        // The shifts work on signed numbers, so the result can be negative; storing it in the
        // Uint32Array makes it the intended unsigned colour.
        data[to] =
          OPAQUE |
          (limit((base + blue) >> 8) << 16) |
          (limit((base + green) >> 8) << 8) |
          limit((base + red) >> 8);
      }
    }
  }

  private readColours(
    { offset, stride }: PlaneLayout,
    isBlueFirst: boolean,
    { width, height, data }: Pixels,
    isMirrored: boolean,
  ): void {
    const { bytes } = this;
    const [redAt, blueAt] = isBlueFirst ? [2, 0] : [0, 2];
    for (let y = 0; y < height; y++) {
      for (let x = 0, from = offset + y * stride; x < width; x++, from += 4) {
        // Green is the second byte in either order; only red and blue change places. The fourth
        // byte is passed over, as every pixel becomes opaque.
        const color = bytes[from + redAt]! | (bytes[from + 1]! << 8) | (bytes[from + blueAt]! << 16);
        data[y * width + (isMirrored ? width - 1 - x : x)] = OPAQUE | color;
      }
    }
  }

  /** Frames that are to be scaled, or whose pixels only the browser knows. */
  private draw(frame: VideoFrame, pixels: Pixels, isMirrored: boolean): Pixels {
    const { width, height } = pixels;
    this.canvas ??= new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true }) ?? undefined;
    if (!this.canvas) throw new Error('No canvas for the camera’s frames');
    // Setting the size also clears the canvas and resets its transform, so mirroring doesn't carry
    // over to a later frame that is not mirrored.
    Object.assign(this.canvas.canvas, { width, height });
    if (isMirrored) this.canvas.setTransform(-1, 0, 0, 1, width, 0);
    this.canvas.drawImage(frame, 0, 0, width, height);
    // `data` is a view of the same memory as the image, so this fills both.
    pixels.image.data.set(this.canvas.getImageData(0, 0, width, height).data);
    return pixels;
  }
}
