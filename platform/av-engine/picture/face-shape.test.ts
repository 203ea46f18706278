/*
 * Checks the geometry of face changes on one made-up face, in the face's own measure: 0 lies
 * midway between the eyes and 1 is their distance. Strengths become moves, and these tell from
 * where a place is read. The last test compares the parts of an upright and a turned face.
 */
import { expect, test } from 'vitest';
import type { Face } from './face-points';
import { frameOf, movesFor, partsOf, sourceOf, toFace } from './face-shape';

/** Upright, the eyes 100 pixels apart. */
const FACE: Face = {
  leftEye: { x: 350, y: 200 },
  rightEye: { x: 450, y: 200 },
  nose: { x: 400, y: 260 },
  mouth: { x: 400, y: 310 },
  leftEar: { x: 290, y: 220 },
  rightEar: { x: 510, y: 220 },
};

test('larger eyes show what lies nearer to their middle, and nothing else moves', () => {
  const moves = movesFor(FACE, { eye_enlarge: 1 });
  expect(sourceOf(moves, { x: 0.5, y: 0 })).toEqual({ x: 0.5, y: 0 });
  // At 0.1 from the eye the weight is about 0.915, so the source is 0.6 - 0.915 × 0.3 × 0.1, about
  // 0.573.
  const source = sourceOf(moves, { x: 0.6, y: 0 });
  expect(source.x).toBeGreaterThan(0.5);
  expect(source.x).toBeLessThan(0.59);
  expect(sourceOf(moves, { x: 0, y: 1 })).toEqual({ x: 0, y: 1 });
});

test('a slimmer face takes both sides to the middle, as far as it was set', () => {
  const shift = (side: -1 | 1, face_lift: number) => {
    const place = { x: 0.9 * side, y: 1.1 };
    // Times the side, a source further out counts as positive on both sides; the picture itself
    // then moves inwards.
    return side * (sourceOf(movesFor(FACE, { face_lift }), place).x - place.x);
  };
  expect(shift(1, 1)).toBeGreaterThan(0.05);
  expect(shift(-1, 1)).toBeCloseTo(shift(1, 1));
  expect(shift(1, 0.5)).toBeCloseTo(shift(1, 1) / 2);
  expect(movesFor(FACE, { wrinkle_smooth: 1 })).toEqual([]);
});

test('parts are found on a tilted head, too', () => {
  // A quarter turn: the eyes come to (300, 250) and (300, 350), which makes cos 0 and sin 1.
  const turn = ({ x, y }: { x: number; y: number }) => ({ x: 500 - y, y: x - 100 });
  const tilted = Object.fromEntries(
    Object.entries(FACE).map(([name, place]) => [name, turn(place)]),
  ) as unknown as Face;
  expect(partsOf(tilted).mouth.x).toBeCloseTo(partsOf(FACE).mouth.x);
  expect(partsOf(tilted).mouth.y).toBeCloseTo(1.1);
  expect(toFace(frameOf(tilted), tilted.rightEye).x).toBeCloseTo(0.5);
});
