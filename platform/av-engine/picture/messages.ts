/** Messages between the page and its picture worker. */

export interface PictureEffects {
  mirrored: boolean;
  /** 0 to 1 each. */
  softness: number;
  brightness: number;
  warmth: number;
  tint: { color: string; strength: number } | null;
  background: 'none' | 'blurred' | 'picture';
}

export const NO_EFFECTS: PictureEffects = {
  mirrored: false,
  softness: 0,
  brightness: 0,
  warmth: 0,
  tint: null,
  background: 'none',
};

/** Where the worker finds the person model; absolute, since a worker may have no base address. */
export interface ModelFiles {
  model: string;
  /** The model's runtime and the script that starts it. */
  runtime: string;
  loader: string;
}

export interface DrawOrder {
  width: number;
  height: number;
  framesPerSecond: number;
  label: string;
  /** Tells the drawn devices of one user apart. */
  number: number;
}

export type PictureOrder =
  | { do: 'draw'; id: number; writable: WritableStream<VideoFrame>; order: DrawOrder }
  | {
      do: 'change';
      id: number;
      readable: ReadableStream<VideoFrame>;
      writable: WritableStream<VideoFrame>;
      effects: PictureEffects;
      files: ModelFiles;
    }
  | { do: 'effects'; id: number; effects: PictureEffects }
  | { do: 'background'; id: number; picture: ImageBitmap | null }
  | { do: 'stop'; id: number };
