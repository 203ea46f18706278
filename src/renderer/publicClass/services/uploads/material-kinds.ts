/*
 * Holds what the library of a live takes, by kind of material, and checks chosen files against it.
 * One table gives each kind its suffixes, size limit, codes and texts. `typeOf` finds a file's
 * number there by its suffix, and `refusalOf` starts from that result, so a suffix without an
 * entry is refused. Suffixes in the table must be in lower case, since `typeOf` lowers those of
 * the files.
 */
import { DOCUMENT_TYPES } from '@common/document-types';
import { courseFileText } from '@foundation/courseware/texts';
import { t, type TextKey } from '@foundation/language';
import type { IconName } from '@foundation/icons';
import { suffixOf } from './live-uploads';

/**
 * The type is derived from this list, so a kind added here doesn't compile until `MATERIAL_RULES`
 * has an entry for it.
 */
export const MATERIAL_KINDS = ['file', 'image', 'audio', 'video'] as const;
export type MaterialKind = (typeof MATERIAL_KINDS)[number];

const MEGABYTE = 1024 * 1024;

/**
 * A `notice` of `[2, 'file']` becomes `system_type` 2 and the action `upload_file_report`. Sound
 * and films share type 3 and differ by name alone.
 */
interface KindRules {
  /** `type` of the list command. */
  code: number;
  /** `system_type` and the middle of the `system_action` with which teachers tell each other. */
  notice: readonly [type: 1 | 2 | 3, name: string];
  title: TextKey;
  /** The server's `file_type` by suffix; other files can't be uploaded. */
  suffixes: Readonly<Record<string, number>>;
  /**
   * The last size that is still taken: a picture of exactly 10 MB is refused, sound of exactly 100
   * MB is not.
   */
  largestBytes: number;
  hint: TextKey;
  wrongKind: TextKey;
  tooLarge: TextKey;
  empty: TextKey;
  nothingChosen: TextKey;
}

export const MATERIAL_RULES: Readonly<Record<MaterialKind, KindRules>> = {
  file: {
    code: 1,
    notice: [2, 'file'],
    title: 'l_materialFile',
    suffixes: DOCUMENT_TYPES,
    largestBytes: 100 * MEGABYTE,
    hint: 'l_materialTip',
    wrongKind: 'l_supportedFileFormat',
    tooLarge: 'l_maxFile',
    empty: 'l_noMaterial',
    nothingChosen: 'l_fileNeedToSend',
  },
  image: {
    code: 0,
    notice: [1, 'pic'],
    title: 'l_image',
    suffixes: { png: 1, jpg: 1, jpeg: 1, jfif: 1, gif: 1 },
    largestBytes: 10 * MEGABYTE - 1,
    hint: 'l_imageTip',
    wrongKind: 'l_uploadImageType',
    tooLarge: 'l_imageSizeFormat',
    empty: 'l_noImage',
    nothingChosen: 'l_ImgNeedToSend',
  },
  audio: {
    code: 2,
    notice: [3, 'audio'],
    title: 'l_audio',
    suffixes: { mp3: 1 },
    largestBytes: 100 * MEGABYTE,
    hint: 'l_audioTip',
    wrongKind: 'l_supportedAudioFormat',
    tooLarge: 'l_maxAudio',
    empty: 'l_noAudio',
    nothingChosen: 'l_audioNeedToSend',
  },
  video: {
    code: 3,
    notice: [3, 'video'],
    title: 'l_video',
    suffixes: { mp4: 1 },
    largestBytes: 2048 * MEGABYTE,
    hint: 'l_videoTip',
    wrongKind: 'l_supportedVideoFormat',
    tooLarge: 'l_maxVideo',
    empty: 'l_noVideo',
    nothingChosen: 'l_videoNeedToSend',
  },
};

const DOCUMENT_ICONS: Record<number, IconName> = { 1: 'pdf', 2: 'ppt', 3: 'doc', 4: 'xls' };
export const documentIcon = (type: number): IconName => DOCUMENT_ICONS[type] ?? 'doc';

/**
 * Has no `g` flag, so `test` remembers no position from one name to the next.
 */
const FORBIDDEN_IN_NAMES = /[:*?,<>'"\\]/;

export const typeOf = (kind: MaterialKind, fileName: string): number | undefined =>
  MATERIAL_RULES[kind].suffixes[suffixOf(fileName).toLowerCase()];

/** Why the library doesn't take a file. */
export function refusalOf(
  kind: MaterialKind,
  { name, size }: Pick<File, 'name' | 'size'>,
): string | undefined {
  const rules = MATERIAL_RULES[kind];
  // The first reason found is the only one given: kind, then size, then name. Comparing with
  // `undefined` lets a number of 0 count as known.
  if (typeOf(kind, name) === undefined) return t(rules.wrongKind);
  if (size > rules.largestBytes) return t(rules.tooLarge);
  if (size === 0) return courseFileText('empty');
  return FORBIDDEN_IN_NAMES.test(name) ? t('l_fileNameFormat') : undefined;
}
