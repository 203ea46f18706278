import { Tensor, type CompiledModel } from '@litertjs/core';
import type { ModelFiles } from './messages';
import { awaitModel, type AwaitedModel } from './model-runtime';

/** Size of the model's input and output. */
const WIDTH = 256;
const HEIGHT = 144;
const SHAPE = [1, HEIGHT, WIDTH, 3];
/** Weight of the previous mask, against flicker. */
const INERTIA = 0.3;

/** Segments the person in front of the camera from the background. */
export class PersonMask {
  private readonly input = surface();
  private readonly mask = surface();
  private readonly pixels = new Float32Array(WIDTH * HEIGHT * 3);
  private readonly alpha = new Float32Array(WIDTH * HEIGHT);
  private readonly model: AwaitedModel;

  constructor(files: ModelFiles) {
    this.drawOval();
    this.model = awaitModel(files, files.person);
  }

  /** Until the model is there, the middle of the picture counts as the person. */
  async find(frame: CanvasImageSource): Promise<OffscreenCanvas> {
    const model = this.model();
    if (model) await this.askModel(model, frame);
    return this.mask.canvas;
  }

  private async askModel(model: CompiledModel, frame: CanvasImageSource): Promise<void> {
    this.input.drawImage(frame, 0, 0, WIDTH, HEIGHT);
    const { data } = this.input.getImageData(0, 0, WIDTH, HEIGHT);
    for (let from = 0, to = 0; from < data.length; from += 4) {
      for (let color = 0; color < 3; color++) this.pixels[to++] = data[from + color]! / 255;
    }
    const tensor = new Tensor(this.pixels, SHAPE);
    const [answer] = await model.run([tensor]);
    tensor.delete();
    if (!answer) return;
    const person = answer.toTypedArray();
    const image = this.mask.createImageData(WIDTH, HEIGHT);
    for (let at = 0; at < this.alpha.length; at++) {
      this.alpha[at] = INERTIA * this.alpha[at]! + (1 - INERTIA) * sharpen(Number(person[at]));
      image.data[at * 4 + 3] = 255 * this.alpha[at]!;
    }
    answer.delete();
    this.mask.putImageData(image, 0, 0);
  }

  private drawOval(): void {
    const { mask } = this;
    mask.save();
    mask.scale(1, HEIGHT / WIDTH / 0.62);
    const radius = 0.34 * WIDTH;
    const oval = mask.createRadialGradient(WIDTH / 2, radius, 0.75 * radius, WIDTH / 2, radius, radius);
    oval.addColorStop(0, 'rgba(0 0 0 / 1)');
    oval.addColorStop(1, 'rgba(0 0 0 / 0)');
    mask.fillStyle = oval;
    mask.fillRect(0, 0, WIDTH, WIDTH);
    mask.restore();
  }
}

const sharpen = (share: number) => Math.min(1, Math.max(0, (share - 0.25) / 0.5));

function surface(): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No canvas for the person mask');
  return context;
}
