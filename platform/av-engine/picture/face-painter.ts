/*
 * Retouches a face directly in the pixels of a picture, guided by the found face points. Soft
 * ovals smooth lines and brighten eyes and teeth, then a grid of shifts bends the shape. Places
 * are described in a frame that turns and grows with the face, and are converted to pixels before
 * painting. Buffers are kept from picture to picture to save allocations.
 */
import type { Face, Point } from './face-points';
import { frameOf, movesFor, partsOf, sourceOf, toFace, type FaceFrame } from './face-shape';
import type { PictureEffects } from './messages';
import { mix, OPAQUE, SmallCopy, type Pixels } from './pixels';
import { softLight } from './tone';

/** The shape is worked out at the corners of such squares; between them it changes evenly. */
const CELL = 16;
/** Around the middle between the eyes, in distances of the eyes. */
const REGION = { side: 2.1, up: 2, down: 2.9 };
const SOFT_SHRINK = 6;
/** An oval is whole up to this share of its reach and fades out from there. */
const WHOLE = 0.35;

/**
 * Softly lit value for each channel value, worked out once because the eyes need three lookups per
 * pixel.
 */
const LIT = Uint8Array.from({ length: 256 }, (_, value) => 255 * softLight(value / 255, 1));

/** Changes the face in a picture. */
export class FacePainter {
  private readonly soft = new SmallCopy(SOFT_SHRINK);
  /**
   * Copy of the region from before the bending. It only grows, so it may be longer than the
   * current region needs.
   */
  private before = new Uint32Array(0);

  paint(pixels: Pixels, face: Face, effects: PictureEffects['face']): void {
    const frame = frameOf(face);
    this.smooth(pixels, face, frame, effects);
    brighten(pixels, face, frame, effects);
    const moves = movesFor(face, effects);
    // Bending comes last: the face points belong to the unbent picture, so the ovals would miss
    // their places afterwards.
    if (moves.length) this.bend(pixels, frame, (place) => sourceOf(moves, place));
  }

  /** Bends a region of the picture; outside it nothing moves. */
  private bend({ width, height, data }: Pixels, frame: FaceFrame, source: (place: Point) => Point): void {
    const { centre, unit, cos, sin } = frame;
    // The region is cut at the picture's edges. With the centre at x = 100, a unit of 50 and a
    // width of 640, it would begin at -5, so left is 0 and there are 205 columns.
    const left = Math.max(0, Math.floor(centre.x - REGION.side * unit));
    const top = Math.max(0, Math.floor(centre.y - REGION.up * unit));
    const columns = Math.min(width, Math.ceil(centre.x + REGION.side * unit)) - left;
    const rows = Math.min(height, Math.ceil(centre.y + REGION.down * unit)) - top;
    // Mixing needs a neighbour to the right and one below, so a smaller region is left alone.
    if (columns < 2 || rows < 2) return;
    if (this.before.length < columns * rows) this.before = new Uint32Array(columns * rows);
    for (let row = 0; row < rows; row++) {
      const begin = (top + row) * width + left;
      // Bending reads from this copy, since writing into the picture would overwrite pixels that
      // are still needed as sources.
      this.before.set(data.subarray(begin, begin + columns), row * columns);
    }

    // One more corner than squares, as the last square needs its right side too: 205 columns make
    // 13 squares and 14 corners.
    const across = Math.ceil(columns / CELL) + 1;
    const down = Math.ceil(rows / CELL) + 1;
    const shifts = new Float32Array(across * down * 2);
    for (let row = 0, at = 0; row < down; row++) {
      for (let column = 0; column < across; column++) {
        const place = toFace(frame, { x: left + column * CELL, y: top + row * CELL });
        const from = source(place);
        // The shift points from a pixel to the place its colour comes from. It is scaled from eye
        // distances to pixels, then turned from the face's axes to those of the picture.
        const [x, y] = [(from.x - place.x) * unit, (from.y - place.y) * unit];
        shifts[at++] = x * cos - y * sin;
        shifts[at++] = x * sin + y * cos;
      }
    }
    // A subarray shares its memory with the picture, so writing to it changes the picture itself.
    // Its rows are still `width` apart, not `columns`.
    const target = data.subarray(top * width + left);
    shift({ data: this.before, width: columns, height: rows }, target, width, shifts, across);
  }

  /** Lays a softened copy over lines and shadows, fading out around them. */
  private smooth(pixels: Pixels, face: Face, frame: FaceFrame, effects: PictureEffects['face']): void {
    const { wrinkle_smooth = 0, nasolabial_smooth = 0, eye_pouch_smooth = 0 } = effects;
    if (!wrinkle_smooth && !nasolabial_smooth && !eye_pouch_smooth) return;
    const { eyes, nose, mouth, forehead } = partsOf(face);
    // Taken once before any oval is painted, so that overlapping ovals mix in the same softened
    // picture rather than each other's results.
    this.soft.take(pixels);

    // The fold beside the mouth, halfway up to the nose; side is -1 or 1.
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
    const { centre, unit, cos, sin } = frame;
    for (const [at, reach, strength] of places) {
      // The list holds places of three effects, of which some may be switched off.
      if (strength <= 0) continue;
      const x = centre.x + unit * (at.x * cos - at.y * sin);
      const y = centre.y + unit * (at.x * sin + at.y * cos);
      const size = { x: reach.x * unit, y: reach.y * unit };
      // Even at full strength 15 % of the original stays, which keeps some texture of the skin.
      changeOval(pixels, { x, y }, size, 0.85 * strength, (_color, column, row) =>
        this.soft.colorAt(column, row),
      );
    }
  }
}

function brighten(pixels: Pixels, face: Face, { unit }: FaceFrame, effects: PictureEffects['face']): void {
  const { eye_brighten = 0, teeth_whiten = 0 } = effects;
  for (const eye of eye_brighten ? [face.leftEye, face.rightEye] : []) {
    // Half axes of the oval, which stays upright even when the head is tilted.
    const reach = { x: 0.27 * unit, y: 0.15 * unit };
    changeOval(
      pixels,
      eye,
      reach,
      0.7 * eye_brighten,
      (color) =>
        OPAQUE | (LIT[(color >> 16) & 255]! << 16) | (LIT[(color >> 8) & 255]! << 8) | LIT[color & 255]!,
    );
  }
  if (teeth_whiten) whiten(pixels, face.mouth, unit, teeth_whiten);
}

/** Between the lips what is bright and hardly red loses its yellow. */
function whiten(pixels: Pixels, mouth: Point, unit: number, strength: number): void {
  const reach = { x: 0.45 * unit, y: 0.22 * unit };
  changeOval(pixels, mouth, reach, strength, (color) => {
    // Red is in the lowest byte of a packed colour, blue in the third.
    const [red, green, blue] = [color & 255, (color >> 8) & 255, (color >> 16) & 255];
    // Rises with red from 105 to 145 and falls to 0 where red exceeds green by 15 %. For (200,
    // 190, 150) both terms are above 1, so share is 1 and the result is (200, 195, 192).
    const share = Math.min(1, (red - 105) / 40, (0.15 - (red - green) / red) / 0.05);
    // Written as a negation so that NaN, which black gives through 0 / 0, also leaves the colour
    // as it is.
    if (!(share > 0)) return color;
    const whiter = blue + 0.85 * share * Math.max(0, red - blue);
    return OPAQUE | (whiter << 16) | ((green + 0.5 * share * (red - green)) << 8) | red;
  });
}

/** Mixes what `change` makes of each colour into an oval of the picture. */
function changeOval(
  { width, height, data }: Pixels,
  at: Point,
  reach: Point,
  strength: number,
  change: (color: number, x: number, y: number) => number,
): void {
  // Limits to the picture, so that an oval at the edge neither leaves the data nor wraps into the
  // next row.
  const right = Math.min(width - 1, at.x + reach.x);
  const low = Math.min(height - 1, at.y + reach.y);
  for (let y = Math.max(0, Math.ceil(at.y - reach.y)); y <= low; y++) {
    for (let x = Math.max(0, Math.ceil(at.x - reach.x)); x <= right; x++) {
      const away = Math.sqrt(((x - at.x) / reach.x) ** 2 + ((y - at.y) / reach.y) ** 2);
      if (away >= 1) continue;
      // Full strength up to 0.35 of the reach, then an even fall: at 0.675 half of it is left, at
      // the rim nothing. This avoids a visible border.
      const share = strength * Math.min(1, (1 - away) / (1 - WHOLE));
      const color = data[y * width + x]!;
      // The mixing weight is a whole number of 256ths.
      data[y * width + x] = mix(color, change(color, x, y), (share * 256) | 0);
    }
  }
}

interface Copy {
  width: number;
  height: number;
  data: Uint32Array;
}

/** Every pixel takes its colour from where its square's corners point to, mixed of the four around. */
function shift(from: Copy, target: Uint32Array, stride: number, shifts: Float32Array, across: number): void {
  const { width, height, data: source } = from;
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / CELL);
    const down = (y - row * CELL) / CELL;
    for (let column = 0; column < across - 1; column++) {
      const corner = 2 * (row * across + column);
      const below = corner + 2 * across;
      // The shift at the left side of the square in this row, between its upper and lower corner.
      // The same is done for the right side, and the steps lead evenly from one to the other.
      let dx = shifts[corner]! + down * (shifts[below]! - shifts[corner]!);
      let dy = shifts[corner + 1]! + down * (shifts[below + 1]! - shifts[corner + 1]!);
      const nextX = shifts[corner + 2]! + down * (shifts[below + 2]! - shifts[corner + 2]!);
      const nextY = shifts[corner + 3]! + down * (shifts[below + 3]! - shifts[corner + 3]!);
      const [stepX, stepY] = [(nextX - dx) / CELL, (nextY - dy) / CELL];
      // Nothing moves in this part of the row, and the target already holds these pixels.
      if (!dx && !dy && !stepX && !stepY) continue;
      // The last square may reach beyond the region and is cut there.
      const end = Math.min(width, (column + 1) * CELL);
      for (let x = column * CELL; x < end; x++, dx += stepX, dy += stepY) {
        // The margin of 1.001 keeps the right neighbour inside the copy: with 205 columns sx ends
        // at 203.999, so columns 203 and 204 are mixed. The rows work alike.
        const sx = Math.min(width - 1.001, Math.max(0, x + dx));
        const sy = Math.min(height - 1.001, Math.max(0, y + dy));
        const [left, top] = [sx | 0, sy | 0];
        // Fractions as 256ths: a quarter of a pixel gives the right neighbour a weight of 64.
        const [right, low] = [((sx - left) * 256) | 0, ((sy - top) * 256) | 0];
        const first = top * width + left;
        const upper = mix(source[first]!, source[first + 1]!, right);
        const lower = mix(source[first + width]!, source[first + width + 1]!, right);
        target[y * stride + x] = mix(upper, lower, low);
      }
    }
  }
}
