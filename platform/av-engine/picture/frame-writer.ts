import type { Pixels } from './pixels';

/** A frame holds the canvas that it was made of. By the time a canvas has its turn again its frame has been used. */
const CANVASES = 4;

/** Makes frames of pixels, without fresh memory for each. */
export class FrameWriter {
  private readonly contexts = Array.from({ length: CANVASES }, () => {
    const context = new OffscreenCanvas(1, 1).getContext('2d', { alpha: false, willReadFrequently: true });
    if (!context) throw new Error('No canvas for the changed picture');
    return context;
  });
  private turn = 0;

  write({ image, width, height }: Pixels, timestamp: number): VideoFrame {
    const context = this.contexts[(this.turn = (this.turn + 1) % CANVASES)]!;
    const { canvas } = context;
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.putImageData(image, 0, 0);
    return new VideoFrame(canvas, { timestamp });
  }
}
