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
  /** Measured from the 16:9 picture of the big class (default), else from the screen. */
  boundsFollowBigClass?: boolean;
}

export interface DisplayInfo {
  id: string;
  bounds: Bounds;
  workArea: Bounds;
  scaleFactor: number;
  isPrimary: boolean;
}
