/*
 * Sorts files by suffix into kinds, which carry the platform's type, an icon, a size limit and the
 * key of the message for a larger file. One map feeds both the lookup by name and the lists for
 * file choosers, so a suffix added there reaches both.
 */
import type { IconName } from '../icons';
import type { TextKey } from '../language';
import { getFileExtension } from '../utilities';

export { FileStates, type FileState } from '@common/file-states';

/** The platform's kinds of files. */
export const MaterialTypes = { PICTURE: 1, AUDIO: 2, VIDEO: 3, DOCUMENT: 5 } as const;
export type MaterialType = (typeof MaterialTypes)[keyof typeof MaterialTypes];

export interface FileKind {
  type: MaterialType;
  icon: IconName;
  /** Bytes. */
  limit: number;
  tooLarge: TextKey;
}

/**
 * Limits count in binary megabytes: 5 of them are 5,242,880 bytes.
 */
const MEGABYTE = 1024 * 1024;

const VIDEO: FileKind = {
  type: MaterialTypes.VIDEO,
  icon: 'mp4',
  limit: 500 * MEGABYTE,
  tooLarge: 'mp4ExceedLimitMsg',
};
const AUDIO: FileKind = {
  type: MaterialTypes.AUDIO,
  icon: 'music',
  limit: 500 * MEGABYTE,
  tooLarge: 'audioExceedLimitMsg',
};
const PICTURE: FileKind = {
  type: MaterialTypes.PICTURE,
  icon: 'image',
  limit: 5 * MEGABYTE,
  tooLarge: 'imageExceedLimitMsg',
};
const documentKind = (icon: IconName): FileKind => ({
  type: MaterialTypes.DOCUMENT,
  icon,
  limit: 100 * MEGABYTE,
  tooLarge: 'otherExceedLimitMsg',
});
/**
 * One object for `ppt` and `pptx`: `isSlides` compares by identity, so a second call of
 * `documentKind('ppt')` would give a kind that it doesn't recognise.
 */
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
const accepted = (isWanted = (_: FileKind) => true) =>
  [...KINDS].flatMap(([suffix, kind]) => (isWanted(kind) ? `.${suffix}` : [])).join(', ');
export const ACCEPTED_FILES = accepted();
export const ACCEPTED_DOCUMENTS = accepted(({ type }) => type === MaterialTypes.DOCUMENT);

/** The first of the names (or addresses) that has a known suffix decides. */
export function fileKindOf(...names: string[]): FileKind | undefined {
  // An unknown suffix only passes the turn to the next name. `rowOfListed` gives the address
  // first, so the file's name counts when the address tells nothing.
  for (const name of names) {
    const kind = KINDS.get(getFileExtension(name));
    if (kind) return kind;
  }
  return undefined;
}

export const isSlides = (kind: FileKind | undefined): boolean => kind === SLIDES;
