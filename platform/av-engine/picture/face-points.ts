import { Tensor, type CompiledModel } from '@litertjs/core';
import type { ModelFiles } from './messages';
import { awaitModel, type AwaitedModel } from './model-runtime';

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

/** Square part of the frame that the model looks at. */
interface Section {
  left: number;
  top: number;
  size: number;
}

const CENTRES = GRIDS.flatMap(({ fields, candidates }) =>
  Array.from({ length: fields * fields * candidates }, (_, index) => {
    const field = Math.floor(index / candidates);
    return { x: ((field % fields) + 0.5) / fields, y: (Math.floor(field / fields) + 0.5) / fields };
  }),
);

/** Follows the largest face in front of the camera. */
export class FacePoints {
  private readonly input = surface();
  private readonly pixels = new Float32Array(SIZE * SIZE * 3);
  private readonly model: AwaitedModel;
  private face: Face | undefined;
  private frames = 0;
  private missed = 0;

  constructor(files: ModelFiles) {
    this.model = awaitModel(files, files.face);
  }

  async find(picture: OffscreenCanvas): Promise<Face | undefined> {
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

  private async look(
    model: CompiledModel,
    picture: OffscreenCanvas,
    { left, top, size }: Section,
  ): Promise<Face | undefined> {
    this.input.clearRect(0, 0, SIZE, SIZE);
    this.input.drawImage(picture, left, top, size, size, 0, 0, SIZE, SIZE);
    const { data } = this.input.getImageData(0, 0, SIZE, SIZE);
    for (let from = 0, to = 0; from < data.length; from += 4) {
      for (let color = 0; color < 3; color++) this.pixels[to++] = data[from + color]! / 127.5 - 1;
    }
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

function wholeOf({ width, height }: OffscreenCanvas): Section {
  const size = Math.max(width, height);
  return { left: (width - size) / 2, top: (height - size) / 2, size };
}

function closeUp({ leftEye, rightEye, mouth }: Face): Section {
  const size = CLOSE_UP * Math.hypot(rightEye.x - leftEye.x, rightEye.y - leftEye.y);
  const middle = (one: number, other: number, third: number) => ((one + other) / 2 + third) / 2;
  return {
    left: middle(leftEye.x, rightEye.x, mouth.x) - size / 2,
    top: middle(leftEye.y, rightEye.y, mouth.y) - size / 2,
    size,
  };
}

function between(one: Face, other: Face, share: number): Face {
  const mix = (from: Point, to: Point) => ({
    x: from.x + share * (to.x - from.x),
    y: from.y + share * (to.y - from.y),
  });
  return Object.fromEntries(NAMES.map((name) => [name, mix(one[name], other[name])])) as unknown as Face;
}

function surface(): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(SIZE, SIZE).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No canvas for the face model');
  return context;
}
