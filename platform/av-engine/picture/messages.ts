/** Messages between the page and its picture worker. */

export interface PictureEffects {
  mirrored: boolean;
  /** 0 to 1 each. */
  softness: number;
  brightness: number;
  warmth: number;
  tint: { color: string; strength: number } | null;
  background: 'none' | 'blurred' | 'picture';
  /** Strengths from 0 to 1 of what follows the face; only those above 0. */
  face: Partial<Record<FaceEffect, number>>;
}

export const FACE_EFFECTS = [
  'wrinkle_smooth',
  'nasolabial_smooth',
  'eye_pouch_smooth',
  'eye_brighten',
  'teeth_whiten',
  'cheek_slim',
  'chin_shape',
  'hairline',
  'face_lift',
  'eye_span',
  'eye_slant',
  'nose_narrow',
  'alar_size',
  'nose_height',
  'mouth_size',
  'lip_size',
  'face_shorten',
  'eye_enlarge',
  'general_beauty',
] as const;
export type FaceEffect = (typeof FACE_EFFECTS)[number];

export const NO_EFFECTS: PictureEffects = {
  mirrored: false,
  softness: 0,
  brightness: 0,
  warmth: 0,
  tint: null,
  background: 'none',
  face: {},
};

/** Where the worker finds its models; absolute, since a worker may have no base address. */
export interface ModelFiles {
  person: string;
  face: string;
  /** The models' runtime and the script that starts it. */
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

/** The worker's only answer: a changed picture has come to its end, and not by an order. */
export interface PictureFailure {
  failed: number;
  reason: string;
  /** Effects of the last drawn picture; newer ones may be on their way. */
  effects: PictureEffects;
}
