import type { IconName } from '../icons';
import type { TextKey } from '../language';
import { getFileExtension } from '../utilities';

/** What the platform calls a file: 1 picture, 2 audio, 3 video, 5 document. */
export type MaterialType = 1 | 2 | 3 | 5;

export interface FileKind {
  type: MaterialType;
  icon: IconName;
  /** Bytes. */
  limit: number;
  tooLarge: TextKey;
}

const MEGABYTE = 1024 * 1024;

const VIDEO: FileKind = { type: 3, icon: 'mp4', limit: 500 * MEGABYTE, tooLarge: 'mp4ExceedLimitMsg' };
const AUDIO: FileKind = { type: 2, icon: 'music', limit: 500 * MEGABYTE, tooLarge: 'audioExceedLimitMsg' };
const PICTURE: FileKind = { type: 1, icon: 'image', limit: 5 * MEGABYTE, tooLarge: 'imageExceedLimitMsg' };
const documentKind = (icon: IconName): FileKind => ({
  type: 5,
  icon,
  limit: 100 * MEGABYTE,
  tooLarge: 'otherExceedLimitMsg',
});
const SLIDES = documentKind('ppt');
const TEXT = documentKind('doc');

/** Courseware that the platform takes, by suffix. */
const KINDS = new Map<string, FileKind>([
  ['png', PICTURE],
  ['jpeg', PICTURE],
  ['jpg', PICTURE],
  ['bmp', PICTURE],
  ['gif', PICTURE],
  ['mp4', VIDEO],
  ['pdf', documentKind('pdf')],
  ['ppt', SLIDES],
  ['pptx', SLIDES],
  ['doc', TEXT],
  ['docx', TEXT],
  ['mp3', AUDIO],
]);

/** For the `accept` of a file chooser. */
export const ACCEPTED_FILES = [...KINDS.keys()].map((suffix) => `.${suffix}`).join(', ');

/** The first of the names (or addresses) that has a known suffix decides. */
export function fileKindOf(...names: string[]): FileKind | undefined {
  for (const name of names) {
    const kind = KINDS.get(getFileExtension(name));
    if (kind) return kind;
  }
  return undefined;
}

export const isSlides = (kind: FileKind | undefined): boolean => kind === SLIDES;
