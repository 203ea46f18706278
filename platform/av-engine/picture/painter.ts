import type { PictureEffects } from './messages';

type Context = OffscreenCanvasRenderingContext2D;

interface Picture {
  source: CanvasImageSource;
  width: number;
  height: number;
}

const SOFT_SHRINK = 4;
const BLUR_SHRINK = 20;

/** Applies effects to camera frames. Canvas filters would be slow without a graphics card. */
export class PicturePainter {
  private readonly result = surface();
  private readonly person = surface();
  private readonly small = surface();
  background: ImageBitmap | null = null;

  /** `source`: the frame, or what has been made of it. `mask`: opaque where the person is. */
  paint(
    frame: VideoFrame,
    source: CanvasImageSource,
    effects: PictureEffects,
    mask: OffscreenCanvas | undefined,
  ): VideoFrame {
    const { displayWidth: width, displayHeight: height } = frame;
    const picture = { source, width, height };
    const context = this.result;
    resize(context, width, height);
    context.setTransform(effects.mirrored ? -1 : 1, 0, 0, 1, effects.mirrored ? width : 0, 0);
    if (mask) {
      this.paintBackground(picture, effects);
      this.cutOut(picture, effects, mask);
      context.drawImage(this.person.canvas, 0, 0);
    } else this.paintPicture(context, picture, effects);
    return new VideoFrame(context.canvas, { timestamp: frame.timestamp });
  }

  private paintPicture(context: Context, picture: Picture, effects: PictureEffects): void {
    const { source, width, height } = picture;
    context.drawImage(source, 0, 0, width, height);
    if (effects.softness > 0) {
      context.globalAlpha = 0.7 * effects.softness;
      this.paintShrunk(context, picture, SOFT_SHRINK);
    }
    const veils: [color: string, strength: number][] = [
      ['#ffffff', 0.6 * effects.brightness],
      ['#ff5a4a', 0.4 * effects.warmth],
      [effects.tint?.color ?? '', 0.6 * (effects.tint?.strength ?? 0)],
    ];
    context.globalCompositeOperation = 'soft-light';
    for (const [color, strength] of veils) {
      if (strength <= 0) continue;
      context.globalAlpha = strength;
      context.fillStyle = color;
      context.fillRect(0, 0, width, height);
    }
    context.globalCompositeOperation = 'source-over';
    context.globalAlpha = 1;
  }

  private paintBackground(own: Picture, effects: PictureEffects): void {
    const { width, height } = own;
    const picture = effects.background === 'picture' ? this.background : null;
    if (!picture) return this.paintShrunk(this.result, own, BLUR_SHRINK);
    const scale = Math.max(width / picture.width, height / picture.height);
    const [w, h] = [picture.width * scale, picture.height * scale];
    this.result.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
  }

  private cutOut(picture: Picture, effects: PictureEffects, mask: OffscreenCanvas): void {
    const { width, height } = picture;
    resize(this.person, width, height);
    this.paintPicture(this.person, picture, effects);
    this.person.globalCompositeOperation = 'destination-in';
    this.person.drawImage(mask, 0, 0, width, height);
    this.person.globalCompositeOperation = 'source-over';
  }

  /** Blurs by drawing small and enlarging again. */
  private paintShrunk(context: Context, { source, width, height }: Picture, factor: number): void {
    resize(this.small, Math.ceil(width / factor), Math.ceil(height / factor));
    const { canvas } = this.small;
    this.small.imageSmoothingQuality = 'medium';
    this.small.drawImage(source, 0, 0, canvas.width, canvas.height);
    context.drawImage(canvas, 0, 0, width, height);
  }
}

function surface(): Context {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  if (!context) throw new Error('No canvas for the picture effects');
  return context;
}

function resize({ canvas }: Context, width: number, height: number): void {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}
