/*
 * Changes a picture in place, in a fixed order: skin is softened, then the tone is applied, then
 * whatever the mask doesn't count as the person is replaced. A background picture thus stays free
 * of softening and tone, while a blurred background is made from the pixels already changed. Small
 * copies, tone tables and the fitted background picture are kept between frames, so one painter
 * should serve one picture.
 */
import type { PictureEffects } from './messages';
import { mix, Pixels, SmallCopy } from './pixels';
import { toneOf, type Tone } from './tone';

/** How much of the person covers each place, 0 to 255; smaller than the picture. */
export interface Mask {
  width: number;
  height: number;
  data: Uint8Array;
}

/**
 * Pixels of the frame to one of the small copy, each way: 1280 × 720 shrinks to 320 × 180 here and
 * to 64 × 36 with 20, which blurs far more.
 */
const SOFT_SHRINK = 4;
const BLUR_SHRINK = 20;

/** Changes skin, light and background of a picture. */
export class PicturePainter {
  private readonly soft = new SmallCopy(SOFT_SHRINK);
  private readonly blurred = new SmallCopy(BLUR_SHRINK);
  private tone: { effects: PictureEffects; tone: Tone | undefined } | undefined;
  private backgroundPicture: ImageBitmap | null = null;
  /** In the size of the frames. */
  private background: Pixels | undefined;

  setBackground(picture: ImageBitmap | null): void {
    this.backgroundPicture = picture;
    // The fitted copy is otherwise renewed only when the frame size changes, so the old picture
    // would stay in view.
    this.background = undefined;
  }

  paint(pixels: Pixels, effects: PictureEffects, mask?: Mask): void {
    // Compared by identity: effects changed within the same object would keep the old tone.
    if (this.tone?.effects !== effects) this.tone = { effects, tone: toneOf(effects) };
    if (effects.softness > 0) this.soften(pixels, effects.softness);
    if (this.tone.tone) light(pixels, this.tone.tone);
    if (mask) this.replaceBackground(pixels, effects, mask);
  }

  private soften(pixels: Pixels, softness: number): void {
    const { width, height, data } = pixels;
    // Even full softness leaves some of the original: the soft copy's share is at most 179 of 256.
    const share = Math.round(0.7 * softness * 256);
    this.soft.take(pixels);
    for (let y = 0, at = 0; y < height; y++) {
      const line = this.soft.lineAt(y, width);
      for (let x = 0; x < width; x++, at++) data[at] = mix(data[at]!, line[x]!, share);
    }
  }

  private replaceBackground(pixels: Pixels, effects: PictureEffects, mask: Mask): void {
    const { width, height, data } = pixels;
    const picture = effects.background === 'picture' ? this.pictureFor(width, height) : undefined;
    // Also reached when a picture is wanted but none has been set; the blur then stands in for it.
    if (!picture) this.blurred.take(pixels);
    // Mask columns in 256ths for each pixel: a mask 256 wide under 1280 pixels gives 51. Pixel
    // 1279 comes to 65229, which is column 254 and 205/256 of the way to the next.
    const across = (256 * (mask.width - 1)) / width;
    const column = new Uint8Array(mask.width + 1);
    for (let y = 0, at = 0; y < height; y++) {
      readRow(mask, (y * (mask.height - 1)) / height, column);
      const behind = picture
        ? picture.data.subarray(y * width, (y + 1) * width)
        : this.blurred.lineAt(y, width);
      for (let x = 0; x < width; x++, at++) {
        const place = (x * across) | 0;
        const left = column[place >> 8]!;
        const person = left + (((column[(place >> 8) + 1]! - left) * (place & 255)) >> 8);
        // Nearly full or nearly no cover is taken as complete. This spares the mixing, and a share
        // of 255 in 256 would still let a trace of the background through.
        if (person > 253) continue;
        data[at] = person < 3 ? behind[x]! : mix(behind[x]!, data[at]!, person);
      }
    }
  }

  /** The middle of the picture, as large as the frame; drawn once. */
  private pictureFor(width: number, height: number): Pixels | undefined {
    const picture = this.backgroundPicture;
    if (!picture) return undefined;
    if (this.background?.width === width && this.background.height === height) return this.background;
    const context = new OffscreenCanvas(width, height).getContext('2d', { alpha: false });
    if (!context) throw new Error('No canvas for the background');
    // The larger ratio fills the frame and lets the rest hang over: a 1000 × 1000 picture in 1280
    // × 720 is scaled by 1.28 and starts at y = -280.
    const scale = Math.max(width / picture.width, height / picture.height);
    const [w, h] = [picture.width * scale, picture.height * scale];
    context.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
    this.background = new Pixels(width, height);
    this.background.image.data.set(context.getImageData(0, 0, width, height).data);
    return this.background;
  }
}

function light({ data }: Pixels, { red, green, blue }: Tone): void {
  for (let at = 0; at < data.length; at++) {
    const color = data[at]!;
    // The entries are joined unshifted, so each table must hold its channel already in its place.
    // The pixel's own alpha is dropped; it has to come from the tables.
    data[at] = red[color & 255]! | green[(color >> 8) & 255]! | blue[(color >> 16) & 255]!;
  }
}

/** The mask between two of its rows. */
function readRow({ width, height, data }: Mask, place: number, row: Uint8Array): void {
  // Row 360 of 720 falls on 71.5 in a mask 144 high: halfway between rows 71 and 72.
  const top = Math.floor(place);
  const below = Math.min(height - 1, top + 1) * width;
  const share = place - top;
  for (let column = 0; column < width; column++) {
    const upper = data[top * width + column]!;
    row[column] = upper + share * (data[below + column]! - upper);
  }
  row[width] = row[width - 1]!;
}
