import { Tensor, type CompiledModel } from '@litertjs/core';
import type { ModelFiles } from './messages';
import { awaitModel, type AwaitedModel } from './model-runtime';
import type { Mask } from './painter';
import { sample, type Pixels } from './pixels';

/** Size of the model's input and output. */
const WIDTH = 256;
const HEIGHT = 144;
const SHAPE = [1, HEIGHT, WIDTH, 3];
/** Weight of the previous mask, against flicker. */
const INERTIA = 0.3;
/** Around the lower middle of the picture; fades out from three quarters of its reach on. */
const OVAL = { x: 0.5, y: 0.548, across: 0.34, down: 0.548, sharp: 0.75 };

/** Segments the person in front of the camera from the background. */
export class PersonMask {
  private readonly mask: Mask = { width: WIDTH, height: HEIGHT, data: oval() };
  private readonly pixels = new Float32Array(WIDTH * HEIGHT * 3);
  private readonly alpha = new Float32Array(WIDTH * HEIGHT);
  private readonly model: AwaitedModel;

  constructor(files: ModelFiles) {
    this.model = awaitModel(files, files.person);
  }

  /** Until the model is there, the middle of the picture counts as the person. */
  async find(picture: Pixels): Promise<Mask> {
    const model = this.model();
    if (model) await this.askModel(model, picture);
    return this.mask;
  }

  private async askModel(model: CompiledModel, picture: Pixels): Promise<void> {
    const whole = { left: 0, top: 0, width: picture.width, height: picture.height };
    sample(picture, whole, [WIDTH, HEIGHT], this.pixels, (channel) => channel / 255);
    const tensor = new Tensor(this.pixels, SHAPE);
    const [answer] = await model.run([tensor]);
    tensor.delete();
    if (!answer) return;
    const person = answer.toTypedArray();
    for (let at = 0; at < this.alpha.length; at++) {
      this.alpha[at] = INERTIA * this.alpha[at]! + (1 - INERTIA) * sharpen(Number(person[at]));
      this.mask.data[at] = 255 * this.alpha[at]!;
    }
    answer.delete();
  }
}

const sharpen = (share: number) => Math.min(1, Math.max(0, (share - 0.25) / 0.5));

const oval = (): Uint8Array =>
  Uint8Array.from({ length: WIDTH * HEIGHT }, (_, at) => {
    const x = ((at % WIDTH) / WIDTH - OVAL.x) / OVAL.across;
    const y = (Math.floor(at / WIDTH) / HEIGHT - OVAL.y) / OVAL.down;
    return 255 * Math.min(1, Math.max(0, (1 - Math.hypot(x, y)) / (1 - OVAL.sharp)));
  });
