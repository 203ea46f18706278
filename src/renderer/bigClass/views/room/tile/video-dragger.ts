import { Dragger } from '../../../tool-window/dragger';
import { BAR_WIDTH_PX } from '../places/places';

const TOP_BAR_HEIGHT_PX = 48;

/**
 * A member's video that is pulled about in the room. It only follows the pointer: whoever hears of the drop
 * decides where it stands afterwards.
 */
export class VideoDragger extends Dragger {
  constructor(tile: HTMLElement) {
    super(tile, {
      containment: '#live-room',
      boundingRectMargin: { top: TOP_BAR_HEIGHT_PX, left: BAR_WIDTH_PX, right: 0, bottom: 0 },
    });
  }

  override setRightTop(): void {}
}
