import type { Face, Point } from './face-points';
import { frameOf, movesFor, partsOf, sourceOf, toFace, type FaceFrame } from './face-shape';
import type { PictureEffects } from './messages';

type Context = OffscreenCanvasRenderingContext2D;

/** The shape is worked out at the corners of such squares; between them it changes evenly. */
const CELL = 16;
/** Around the middle between the eyes, in distances of the eyes. */
const REGION = { side: 2.1, up: 2, down: 2.9 };
const SOFT_SHRINK = 6;

/** Changes the face in a picture that has been drawn already, on a canvas in the processor's own memory. */
export class FacePainter {
  private readonly soft = surface();
  private readonly patch = surface();
  private changed: ImageData | undefined;

  paint(context: Context, face: Face, effects: PictureEffects['face']): void {
    const frame = frameOf(face);
    this.smooth(context, face, frame, effects);
    this.brighten(context, face, frame, effects);
    const moves = movesFor(face, effects);
    if (moves.length) this.bend(context, frame, (place) => sourceOf(moves, place));
  }

  /** Bends a region of the picture; outside it nothing moves. */
  private bend(context: Context, frame: FaceFrame, source: (place: Point) => Point): void {
    const { centre, unit, cos, sin } = frame;
    const { width, height } = context.canvas;
    const left = Math.max(0, Math.floor(centre.x - REGION.side * unit));
    const top = Math.max(0, Math.floor(centre.y - REGION.up * unit));
    const columns = Math.min(width, Math.ceil(centre.x + REGION.side * unit)) - left;
    const rows = Math.min(height, Math.ceil(centre.y + REGION.down * unit)) - top;
    if (columns < 2 || rows < 2) return;
    const before = context.getImageData(left, top, columns, rows);
    if (this.changed?.width !== columns || this.changed.height !== rows) {
      this.changed = new ImageData(columns, rows);
    }

    const across = Math.ceil(columns / CELL) + 1;
    const down = Math.ceil(rows / CELL) + 1;
    const shifts = new Float32Array(across * down * 2);
    for (let row = 0, at = 0; row < down; row++) {
      for (let column = 0; column < across; column++) {
        const place = toFace(frame, { x: left + column * CELL, y: top + row * CELL });
        const from = source(place);
        const [x, y] = [(from.x - place.x) * unit, (from.y - place.y) * unit];
        shifts[at++] = x * cos - y * sin;
        shifts[at++] = x * sin + y * cos;
      }
    }
    sample(before, this.changed, shifts, across);
    context.putImageData(this.changed, left, top);
  }

  /** Lays a softened copy over lines and shadows, fading out around them. */
  private smooth(context: Context, face: Face, frame: FaceFrame, effects: PictureEffects['face']): void {
    const { wrinkle_smooth = 0, nasolabial_smooth = 0, eye_pouch_smooth = 0 } = effects;
    if (!wrinkle_smooth && !nasolabial_smooth && !eye_pouch_smooth) return;
    const { eyes, nose, mouth, forehead } = partsOf(face);
    const { canvas } = context;
    resize(this.soft, Math.ceil(canvas.width / SOFT_SHRINK), Math.ceil(canvas.height / SOFT_SHRINK));
    this.soft.drawImage(canvas, 0, 0, this.soft.canvas.width, this.soft.canvas.height);

    const fold = (side: number) => ({ x: mouth.x + 0.42 * side, y: (nose.y + mouth.y) / 2 });
    const places: [at: Point, reach: Point, strength: number][] = [
      [{ x: 0, y: forehead.y * 0.75 }, { x: 0.85, y: 0.4 }, wrinkle_smooth],
      ...eyes.map(({ x }): [Point, Point, number] => [
        { x: x * 1.75, y: 0.05 },
        { x: 0.25, y: 0.3 },
        wrinkle_smooth,
      ]),
      [fold(-1), { x: 0.24, y: 0.36 }, nasolabial_smooth],
      [fold(1), { x: 0.24, y: 0.36 }, nasolabial_smooth],
      ...eyes.map(({ x }): [Point, Point, number] => [
        { x, y: 0.33 },
        { x: 0.34, y: 0.16 },
        eye_pouch_smooth,
      ]),
    ];
    for (const [at, reach, strength] of places) {
      if (strength > 0) this.lay(context, frame, at, reach, 0.85 * strength);
    }
  }

  private lay(
    context: Context,
    { centre, unit, cos, sin }: FaceFrame,
    at: Point,
    reach: Point,
    alpha: number,
  ) {
    const x = centre.x + unit * (at.x * cos - at.y * sin);
    const y = centre.y + unit * (at.x * sin + at.y * cos);
    const [width, height] = [reach.x * unit, reach.y * unit];
    const { patch, soft } = this;
    resize(patch, Math.ceil(2 * width), Math.ceil(2 * height));
    patch.globalCompositeOperation = 'copy';
    patch.drawImage(
      soft.canvas,
      (x - width) / SOFT_SHRINK,
      (y - height) / SOFT_SHRINK,
      (2 * width) / SOFT_SHRINK,
      (2 * height) / SOFT_SHRINK,
      0,
      0,
      patch.canvas.width,
      patch.canvas.height,
    );
    patch.globalCompositeOperation = 'destination-in';
    fillOval(patch, { x: width, y: height }, width, height, '#000');
    context.globalAlpha = alpha;
    context.drawImage(patch.canvas, x - width, y - height);
    context.globalAlpha = 1;
  }

  private brighten(context: Context, face: Face, { unit }: FaceFrame, effects: PictureEffects['face']): void {
    const { eye_brighten = 0, teeth_whiten = 0 } = effects;
    context.globalCompositeOperation = 'soft-light';
    context.globalAlpha = 0.7 * eye_brighten;
    if (eye_brighten) {
      for (const eye of [face.leftEye, face.rightEye])
        fillOval(context, eye, 0.27 * unit, 0.15 * unit, '#fff');
    }
    context.globalCompositeOperation = 'source-over';
    context.globalAlpha = 1;
    if (teeth_whiten) this.whiten(context, face.mouth, unit, teeth_whiten);
  }

  /** Between the lips what is bright and hardly red loses its yellow. */
  private whiten(context: Context, mouth: Point, unit: number, strength: number): void {
    const [width, height] = [Math.ceil(0.9 * unit), Math.ceil(0.45 * unit)];
    const [left, top] = [Math.round(mouth.x - width / 2), Math.round(mouth.y - height / 2)];
    const picture = context.getImageData(left, top, width, height);
    const { data } = picture;
    for (let at = 0; at < data.length; at += 4) {
      const [red, green, blue] = [data[at]!, data[at + 1]!, data[at + 2]!];
      const isTooth = Math.min(1, (red - 105) / 40, (0.15 - (red - green) / red) / 0.05);
      const [x, y] = [((at / 4) % width) / width - 0.5, Math.floor(at / 4 / width) / height - 0.5];
      const isInside = Math.min(1, 2 - 8 * (x * x + y * y));
      if (!(isTooth > 0 && isInside > 0)) continue;
      const share = strength * isTooth * isInside;
      data[at + 1] = green + 0.5 * share * (red - green);
      data[at + 2] = blue + 0.85 * share * Math.max(0, red - blue);
    }
    context.putImageData(picture, left, top);
  }
}

/** Every pixel takes its colour from where its square's corners point to, mixed of the four around. */
function sample(from: ImageData, to: ImageData, shifts: Float32Array, across: number): void {
  const { width, height } = from;
  const source = new Uint32Array(from.data.buffer);
  const target = new Uint32Array(to.data.buffer);
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / CELL);
    const down = (y - row * CELL) / CELL;
    for (let column = 0; column < across - 1; column++) {
      const corner = 2 * (row * across + column);
      const below = corner + 2 * across;
      let dx = shifts[corner]! + down * (shifts[below]! - shifts[corner]!);
      let dy = shifts[corner + 1]! + down * (shifts[below + 1]! - shifts[corner + 1]!);
      const nextX = shifts[corner + 2]! + down * (shifts[below + 2]! - shifts[corner + 2]!);
      const nextY = shifts[corner + 3]! + down * (shifts[below + 3]! - shifts[corner + 3]!);
      const [stepX, stepY] = [(nextX - dx) / CELL, (nextY - dy) / CELL];
      const end = Math.min(width, (column + 1) * CELL);
      for (let x = column * CELL; x < end; x++, dx += stepX, dy += stepY) {
        const at = y * width + x;
        if (dx === 0 && dy === 0) {
          target[at] = source[at]!;
          continue;
        }
        const sx = Math.min(width - 1.001, Math.max(0, x + dx));
        const sy = Math.min(height - 1.001, Math.max(0, y + dy));
        const [left, top] = [sx | 0, sy | 0];
        const [right, low] = [((sx - left) * 256) | 0, ((sy - top) * 256) | 0];
        const first = top * width + left;
        const upper = mix(source[first]!, source[first + 1]!, right);
        const lower = mix(source[first + width]!, source[first + width + 1]!, right);
        target[at] = mix(upper, lower, low);
      }
    }
  }
}

/** Two colours in one number each, two channels at a time. */
function mix(one: number, other: number, share: number): number {
  const rest = 256 - share;
  const even = (((one & 0xff00ff) * rest + (other & 0xff00ff) * share) >>> 8) & 0xff00ff;
  const odd = (((one >>> 8) & 0xff00ff) * rest + ((other >>> 8) & 0xff00ff) * share) & 0xff00ff00;
  return (even | odd) >>> 0;
}

function fillOval(context: Context, { x, y }: Point, width: number, height: number, color: string): void {
  context.save();
  context.translate(x, y);
  context.scale(1, height / width);
  const oval = context.createRadialGradient(0, 0, 0.35 * width, 0, 0, width);
  oval.addColorStop(0, color);
  oval.addColorStop(1, `${color}0`);
  context.fillStyle = oval;
  context.fillRect(-width, -width, 2 * width, 2 * width);
  context.restore();
}

function surface(): Context {
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No canvas for the face');
  return context;
}

function resize({ canvas }: Context, width: number, height: number): void {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}
