export interface Size {
  width: number;
  height: number;
}

export interface Bounds extends Size {
  x: number;
  y: number;
}

/** Where a sub-window goes; without a place it is centred. */
export interface Placement extends Partial<Bounds> {
  /** Measured from the 16:9 picture of the big class (default), else from the corner of the page's screen. */
  boundsFollowBigClass?: boolean;
}

export interface DisplayInfo {
  id: string;
  bounds: Bounds;
  workArea: Bounds;
  scaleFactor: number;
  isPrimary: boolean;
}

/** Whether the display holds the middle of the area. */
export function isOnDisplay({ bounds }: DisplayInfo, { x, y, width, height }: Bounds): boolean {
  const [middleX, middleY] = [x + width / 2, y + height / 2];
  return (
    middleX >= bounds.x &&
    middleX < bounds.x + bounds.width &&
    middleY >= bounds.y &&
    middleY < bounds.y + bounds.height
  );
}

/** The display that holds the middle of the area; undefined beside all of them. */
export const displayAround = (displays: readonly DisplayInfo[], area: Bounds): DisplayInfo | undefined =>
  displays.find((display) => isOnDisplay(display, area));

/** Moved, and made smaller where it has to be, so that all of it can be seen. */
export function keepOnScreen({ x, y, width, height }: Bounds, screen: Bounds): Bounds {
  const size = { width: Math.min(width, screen.width), height: Math.min(height, screen.height) };
  return {
    x: Math.max(screen.x, Math.min(x, screen.x + screen.width - size.width)),
    y: Math.max(screen.y, Math.min(y, screen.y + screen.height - size.height)),
    ...size,
  };
}

/** Where the display stands in the system's own pixels. */
export function boundsInPixels({ bounds, scaleFactor }: DisplayInfo): Bounds {
  return {
    x: Math.round(bounds.x * scaleFactor),
    y: Math.round(bounds.y * scaleFactor),
    width: Math.round(bounds.width * scaleFactor),
    height: Math.round(bounds.height * scaleFactor),
  };
}
