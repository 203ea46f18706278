import type { Size } from './geometry';

/** Actions of a helper's client on a machine whose whole screen is shared; the numbers travel. */
export const RobotCommands = {
  PRESS: 1,
  RELEASE: 2,
  DRAG: 3,
  KEY: 4,
  LEFT_CLICK: 5,
  MIDDLE_CLICK: 6,
  RIGHT_CLICK: 7,
} as const;

/** A point in the picture that the helper watches, in pixels of its view. */
export interface RemotePosition {
  clientX: number;
  clientY: number;
  video: Size;
}

export interface RemoteKey {
  keyCode: number;
  shift?: boolean;
  meta?: boolean;
  alt?: boolean;
  control?: boolean;
}

/** Without one for `RELEASE`. It was written by another client, so its receiver checks it. */
export type RemoteInput = RemotePosition | RemoteKey | undefined;
