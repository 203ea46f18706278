import { BAR_SPACE_PX } from '../../../tool-window/bar-space';
import { Dragger, type Margins } from '../../../tool-window/dragger';

const TOP_BAR_HEIGHT_PX = 48;

/**
 * A member's video that is dragged about in the room. It only follows the pointer: the listener to the drop decides
 * where it stands afterwards.
 */
export class VideoDragger extends Dragger {
  constructor(tile: HTMLElement) {
    super(tile, { containment: '#live-room' });
  }

  /** The outermost tiles of the strip begin above the bars: they don't jump aside when they are taken. */
  protected override get margins(): Margins {
    const { left, right } = this.distances();
    return {
      top: TOP_BAR_HEIGHT_PX,
      left: Math.min(BAR_SPACE_PX, left),
      right: Math.min(BAR_SPACE_PX, right),
      bottom: 0,
    };
  }

  override setRightTop(): void {}
}
