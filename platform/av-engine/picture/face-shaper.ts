import { FacePainter } from './face-painter';
import { FacePoints } from './face-points';
import type { ModelFiles, PictureEffects } from './messages';

/** Beauty of the face: finds it in each frame and changes it there. */
export class FaceShaper {
  private readonly points: FacePoints;
  private readonly painter = new FacePainter();
  private readonly canvas = new OffscreenCanvas(1, 1);
  private readonly context = this.canvas.getContext('2d', { willReadFrequently: true })!;

  constructor(files: ModelFiles) {
    this.points = new FacePoints(files);
  }

  /** The frame itself as long as there is no face. */
  async shape(frame: VideoFrame, effects: PictureEffects['face']): Promise<CanvasImageSource> {
    const { canvas, context } = this;
    const { displayWidth: width, displayHeight: height } = frame;
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.drawImage(frame, 0, 0, width, height);
    const face = await this.points.find(canvas);
    if (!face) return frame;
    this.painter.paint(context, face, effects);
    return canvas;
  }
}
