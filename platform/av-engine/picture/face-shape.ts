import type { Face, Point } from './face-points';
import type { FaceEffect, PictureEffects } from './messages';

/** How beauty moves the parts of a face, in its own measure: the distance of the eyes is 1. */

interface Move {
  /** Place, and how far the effect reaches across and down. */
  at: Point;
  reach: Point;
  /** How far the place is moved. */
  by?: Point;
  /** Enlarged by this share; below 0 made smaller. */
  grow?: Point;
}

/** Axes of the face within the frame. */
export interface FaceFrame {
  centre: Point;
  /** Pixels between the eyes. */
  unit: number;
  cos: number;
  sin: number;
}

export function frameOf({ leftEye, rightEye }: Face): FaceFrame {
  const [x, y] = [rightEye.x - leftEye.x, rightEye.y - leftEye.y];
  const unit = Math.max(1, Math.hypot(x, y));
  const centre = { x: (leftEye.x + rightEye.x) / 2, y: (leftEye.y + rightEye.y) / 2 };
  return { centre, unit, cos: x / unit, sin: y / unit };
}

/** From the middle between the eyes: across and down. */
export function toFace({ centre, unit, cos, sin }: FaceFrame, { x, y }: Point): Point {
  const [dx, dy] = [(x - centre.x) / unit, (y - centre.y) / unit];
  return { x: dx * cos + dy * sin, y: dy * cos - dx * sin };
}

/** The parts of the face that the model doesn't give follow from those that it gives. */
export function partsOf(face: Face) {
  const frame = frameOf(face);
  const [nose, mouth, leftEar, rightEar] = [face.nose, face.mouth, face.leftEar, face.rightEar].map((point) =>
    toFace(frame, point),
  ) as [Point, Point, Point, Point];
  const middle = mouth.x;
  return {
    eyes: [
      { x: -0.5, y: 0 },
      { x: 0.5, y: 0 },
    ] as [Point, Point],
    nose,
    mouth,
    chin: { x: middle, y: mouth.y * 1.65 },
    forehead: { x: 0, y: -mouth.y * 0.75 },
    sides: [leftEar.x, rightEar.x] as [number, number],
  };
}

type Parts = ReturnType<typeof partsOf>;
const point = (x: number, y = x): Point => ({ x, y });

/** On both sides of the face, mirrored: the side is -1 or 1. */
const bothSides = (move: (side: -1 | 1, index: 0 | 1) => Move): Move[] => [move(-1, 0), move(1, 1)];

const MOVES: Partial<Record<FaceEffect, (parts: Parts) => Move[]>> = {
  eye_enlarge: ({ eyes }) => eyes.map((at) => ({ at, reach: point(0.48, 0.4), grow: point(0.3) })),
  eye_span: ({ eyes }) =>
    bothSides((side, index) => ({ at: eyes[index], reach: point(0.55, 0.45), by: point(0.07 * side, 0) })),
  eye_slant: ({ eyes }) =>
    bothSides((side, index) => ({
      at: point(eyes[index].x + 0.24 * side, 0),
      reach: point(0.32),
      by: point(0, -0.07),
    })),
  nose_narrow: ({ nose }) => [
    { at: point(nose.x, nose.y * 0.75), reach: point(0.42, 0.6), grow: point(-0.22, 0) },
  ],
  alar_size: ({ nose }) => [{ at: nose, reach: point(0.4, 0.28), grow: point(-0.22, 0) }],
  nose_height: ({ nose }) => [{ at: nose, reach: point(0.45), by: point(0, -0.07) }],
  mouth_size: ({ mouth }) => [{ at: mouth, reach: point(0.62, 0.4), grow: point(-0.2) }],
  lip_size: ({ mouth }) => [{ at: mouth, reach: point(0.55, 0.28), grow: point(0, 0.28) }],
  cheek_slim: ({ nose, sides }) =>
    bothSides((side, index) => ({
      at: point(sides[index], nose.y),
      reach: point(0.75, 1.1),
      by: point(-0.1 * side, 0),
    })),
  face_lift: ({ mouth, sides }) =>
    bothSides((side, index) => ({
      at: point(sides[index] * 0.85, mouth.y),
      reach: point(0.75, 0.85),
      by: point(-0.13 * side, -0.02),
    })),
  chin_shape: ({ chin }) => [{ at: chin, reach: point(0.75, 0.5), grow: point(-0.2, 0) }],
  face_shorten: ({ chin }) => [{ at: chin, reach: point(1.2, 0.7), by: point(0, -0.17) }],
  hairline: ({ forehead }) => [{ at: forehead, reach: point(1.3, 0.55), by: point(0, 0.1) }],
};
/** One slider for the usual mixture. */
const GENERAL: Partial<Record<FaceEffect, number>> = {
  eye_enlarge: 0.4,
  face_lift: 0.6,
  nose_narrow: 0.3,
  chin_shape: 0.3,
};

/** All moves of these strengths, each as strong as it shall be. */
export function movesFor(face: Face, effects: PictureEffects['face']): Move[] {
  const parts = partsOf(face);
  const general = effects.general_beauty ?? 0;
  return Object.entries(MOVES).flatMap(([key, moves]) => {
    const name = key as FaceEffect;
    const strength = Math.min(1, (effects[name] ?? 0) + general * (GENERAL[name] ?? 0));
    if (strength <= 0) return [];
    return moves(parts).map(({ at, reach, by = point(0), grow = point(0) }) => ({
      at,
      reach,
      by: point(by.x * strength, by.y * strength),
      grow: point(grow.x * strength, grow.y * strength),
    }));
  });
}

/** Where the picture for a place of the changed face comes from. */
export function sourceOf(moves: Move[], place: Point): Point {
  const source = { ...place };
  for (const { at, reach, by = point(0), grow = point(0) } of moves) {
    const [x, y] = [place.x - at.x, place.y - at.y];
    const away = (x / reach.x) ** 2 + (y / reach.y) ** 2;
    if (away >= 1) continue;
    const weight = (1 - away) ** 2;
    source.x -= weight * (by.x + grow.x * x);
    source.y -= weight * (by.y + grow.y * y);
  }
  return source;
}
