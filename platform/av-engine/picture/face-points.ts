import { Tensor, type CompiledModel } from '@litertjs/core';
import type { ModelFiles } from './messages';
import { awaitModel, type AwaitedModel } from './model-runtime';
import { sample, type Pixels, type Section } from './pixels';

export interface Point {
  x: number;
  y: number;
}

/** In pixels of the frame; "left" is the picture's left. */
export interface Face {
  leftEye: Point;
  rightEye: Point;
  nose: Point;
  mouth: Point;
  leftEar: Point;
  rightEar: Point;
}

const SIZE = 128;
/** The model looks at the picture in a coarse grid with two candidates in a field, and a finer one with six. */
const GRIDS = [
  { fields: 16, candidates: 2 },
  { fields: 8, candidates: 6 },
];
const VALUES = 16;
const FIRST_POINT = 4;
const NAMES = ['leftEye', 'rightEye', 'nose', 'mouth', 'leftEar', 'rightEar'] as const;
/** Before the sigmoid: 60 %. */
const LEAST_SCORE = 0.4;
/** The face moves slower than the camera takes pictures. */
const LOOK_EVERY = 3;
/** Weight of the earlier points, against trembling. */
const INERTIA = 0.5;
const FORGET_AFTER = 15;
/** Once found, the face is looked at closely: so much around it, in distances of the eyes. */
const CLOSE_UP = 5;

const CENTRES = GRIDS.flatMap(({ fields, candidates }) =>
  Array.from({ length: fields * fields * candidates }, (_, index) => {
    const field = Math.floor(index / candidates);
    return { x: ((field % fields) + 0.5) / fields, y: (Math.floor(field / fields) + 0.5) / fields };
  }),
);

/** Follows the largest face in front of the camera. */
export class FacePoints {
  private readonly pixels = new Float32Array(SIZE * SIZE * 3);
  private readonly model: AwaitedModel;
  private face: Face | undefined;
  private frames = 0;
  private missed = 0;

  constructor(files: ModelFiles) {
    this.model = awaitModel(files, files.face);
  }

  async find(picture: Pixels): Promise<Face | undefined> {
    const model = this.model();
    if (!model || this.frames++ % LOOK_EVERY) return this.face;
    const { face } = this;
    let found = await this.look(model, picture, face ? closeUp(face) : wholeOf(picture));
    // From afar the places are rough.
    if (found && !face) found = await this.look(model, picture, closeUp(found));
    if (found) {
      this.missed = 0;
      this.face = face ? between(found, face, INERTIA) : found;
    } else if (++this.missed > FORGET_AFTER) this.face = undefined;
    return this.face;
  }

  private async look(model: CompiledModel, picture: Pixels, section: Section): Promise<Face | undefined> {
    const { left, top, width: size } = section;
    sample(picture, section, [SIZE, SIZE], this.pixels, (channel) => channel / 127.5 - 1);
    const tensor = new Tensor(this.pixels, [1, SIZE, SIZE, 3]);
    const answers = await model.run([tensor]);
    tensor.delete();
    const [scores, values] = answers
      .map((answer) => answer.toTypedArray() as Float32Array)
      .sort((one, other) => one.length - other.length);
    answers.forEach((answer) => answer.delete());
    if (!scores || !values) return undefined;
    const best = scores.indexOf(scores.reduce((most, score) => Math.max(most, score), -Infinity));
    if (scores[best]! < LEAST_SCORE) return undefined;
    const points = NAMES.map((name, index) => {
      const at = best * VALUES + FIRST_POINT + 2 * index;
      const x = (values[at]! / SIZE + CENTRES[best]!.x) * size + left;
      const y = (values[at + 1]! / SIZE + CENTRES[best]!.y) * size + top;
      return [name, { x, y }];
    });
    return Object.fromEntries(points);
  }
}

/** The model looks at squares. */
const square = (x: number, y: number, size: number): Section => ({
  left: x - size / 2,
  top: y - size / 2,
  width: size,
  height: size,
});

const wholeOf = ({ width, height }: Pixels) => square(width / 2, height / 2, Math.max(width, height));

function closeUp({ leftEye, rightEye, mouth }: Face): Section {
  const size = CLOSE_UP * Math.hypot(rightEye.x - leftEye.x, rightEye.y - leftEye.y);
  const middle = (one: number, other: number, third: number) => ((one + other) / 2 + third) / 2;
  return square(middle(leftEye.x, rightEye.x, mouth.x), middle(leftEye.y, rightEye.y, mouth.y), size);
}

function between(one: Face, other: Face, share: number): Face {
  const mix = (from: Point, to: Point) => ({
    x: from.x + share * (to.x - from.x),
    y: from.y + share * (to.y - from.y),
  });
  return Object.fromEntries(NAMES.map((name) => [name, mix(one[name], other[name])])) as unknown as Face;
}
