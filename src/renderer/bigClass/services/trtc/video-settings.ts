/*
 * Keeps the mirror and beauty choices in `localStorage`, so that they outlast a reload. What is
 * read back is checked, since stored text may be absent or damaged.
 */
import { parsedJson } from '@common/parsed-json';

/** Choices of the camera views, kept by the page. */

const MIRROR_KEY = 'checkStat';
const BEAUTY_KEY = 'beautySetting';

export interface BeautySetting {
  openBeauty: boolean;
  /** Name of the engine's style. */
  beautyStyle: 'TRTCBeautyStyleSmooth' | 'TRTCBeautyStyleNature';
  /** 0 to 10. */
  beauty: number;
  white: number;
}

/**
 * Tells "never chosen" from a stored `false`, which `isMirrored` alone cannot.
 */
export const isMirrorChosen = (): boolean => localStorage.getItem(MIRROR_KEY) !== null;
export const isMirrored = (): boolean => localStorage.getItem(MIRROR_KEY) === 'true';
export const setMirrored = (isOn: boolean): void => localStorage.setItem(MIRROR_KEY, String(isOn));

export function readBeauty(): BeautySetting | undefined {
  const stored = parsedJson<BeautySetting>(localStorage.getItem(BEAUTY_KEY));
  if (typeof stored?.openBeauty !== 'boolean') return undefined;
  const { openBeauty, beautyStyle = 'TRTCBeautyStyleNature' } = stored;
  // Anything that is not a number becomes 0; the range is not enforced here.
  return { openBeauty, beautyStyle, beauty: Number(stored.beauty) || 0, white: Number(stored.white) || 0 };
}

export function storeBeauty(setting: BeautySetting): void {
  localStorage.setItem(BEAUTY_KEY, JSON.stringify(setting));
}
