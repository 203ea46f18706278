import { displayAround, type Bounds, type DisplayInfo } from '@common/geometry';
import type { DevToolsSession } from '../browser/devtools';

interface ScreenInfo {
  id: string;
  left: number;
  top: number;
  width: number;
  height: number;
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  devicePixelRatio: number;
  isPrimary: boolean;
}

/** What the browser tells of while all displays are off, as small as the system allows. */
const NO_DISPLAY_ID = '0';

/** The machine's displays as the browser sees them. */
export class Displays {
  list: DisplayInfo[] = [];

  /** true when something has changed since the last look. */
  async look(session: DevToolsSession): Promise<boolean> {
    const { screenInfos } = await session.send('Emulation.getScreenInfos');
    const areAllOff = screenInfos.every(({ id }: ScreenInfo) => id === NO_DISPLAY_ID);
    // Windows made to fit it would stay tiny afterwards.
    if (areAllOff && this.list.length > 0) return false;
    const before = JSON.stringify(this.list);
    this.list = screenInfos.map((screen: ScreenInfo) => ({
      id: screen.id,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: {
        x: screen.availLeft,
        y: screen.availTop,
        width: screen.availWidth,
        height: screen.availHeight,
      },
      scaleFactor: screen.devicePixelRatio,
      isPrimary: screen.isPrimary,
    }));
    return before !== JSON.stringify(this.list);
  }

  get primary(): DisplayInfo {
    return this.list.find((display) => display.isPrimary) ?? this.list[0]!;
  }

  /** The display that holds the middle of the area. */
  around = (area: Bounds): DisplayInfo => displayAround(this.list, area) ?? this.primary;
}
