import { FacePainter } from './face-painter';
import { FacePoints } from './face-points';
import type { ModelFiles, PictureEffects } from './messages';
import type { Pixels } from './pixels';

/** Beauty of the face: finds it in each frame and changes it there. */
export class FaceShaper {
  private readonly points: FacePoints;
  private readonly painter = new FacePainter();

  constructor(files: ModelFiles) {
    this.points = new FacePoints(files);
  }

  /** Nothing changes as long as there is no face. */
  async shape(pixels: Pixels, effects: PictureEffects['face']): Promise<void> {
    const face = await this.points.find(pixels);
    if (face) this.painter.paint(pixels, face, effects);
  }
}
