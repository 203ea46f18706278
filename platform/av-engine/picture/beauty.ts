/*
 * Translates beauty settings and plugin parameters into the one description of effects that the
 * picture processing takes. Levels from both sources are brought to the range 0 to 1, and where
 * both set the same effect the stronger one wins. A background counts only while segmentation is
 * enabled, and a picture goes before blurring.
 */
import { FACE_EFFECTS, type PictureEffects } from './messages';
import type { PluginParameters } from './plugins';

const HIGHEST_LEVEL = 10;

/** Tints that approximate the colour tables of the filters. */
const TINTS: Record<string, string> = {
  'quorvohuaijiu.png': '#b5803a',
  'quorvoqingshuang.png': '#3fb6d8',
  'quorvolangman.png': '#e85a9b',
  'quorvoweimei.png': '#a77be0',
  'quorvochunzhen.png': '#f3e3b0',
};
const OTHER_TINT = '#d8a878';

export interface BasicBeauty {
  smoothing: number;
  whitening: number;
  ruddiness: number;
}

export const NO_BEAUTY: BasicBeauty = { smoothing: 0, whitening: 0, ruddiness: 0 };

export function backgroundPath(parameters: PluginParameters): string {
  // A missing parameter becomes NaN here, which counts as off.
  const isOn = Number(parameters.get('segmentation.enable')) === 1;
  return isOn ? String(parameters.get('segmentation.bg_img_path') ?? '') : '';
}

/** Combines the engine's own beauty settings with the plugin's parameters. */
export function pictureEffects(
  basic: BasicBeauty,
  parameters: PluginParameters,
  mirrored: boolean,
): PictureEffects {
  const strength = (key: string) => share(Number(parameters.get(`beauty.param.${key}`) ?? 0), 100);
  // Only the file name after the last slash is looked up, so the folder of the table doesn't
  // matter. Unknown names get OTHER_TINT.
  const table =
    String(parameters.get('beauty.lut_path') ?? '')
      .split('/')
      .pop() ?? '';
  const tint = strength('lut');
  const isOn = Number(parameters.get('segmentation.enable')) === 1;
  const isBlurred = parameters.get('segmentation.virtualbackground') === true;
  return {
    mirrored,
    softness: Math.max(share(basic.smoothing, HIGHEST_LEVEL), strength('face_smooth')),
    brightness: Math.max(share(basic.whitening, HIGHEST_LEVEL), strength('face_tone')),
    warmth: Math.max(share(basic.ruddiness, HIGHEST_LEVEL), strength('face_ruddy')),
    tint: tint > 0 ? { color: TINTS[table] ?? OTHER_TINT, strength: tint } : null,
    face: Object.fromEntries(
      FACE_EFFECTS.flatMap((key) => (strength(key) > 0 ? [[key, strength(key)]] : [])),
    ),
    background: !isOn ? 'none' : backgroundPath(parameters) ? 'picture' : isBlurred ? 'blurred' : 'none',
  };
}

/**
 * Limits the quotient to 0 to 1: 5 of 10 gives 0.5, 250 of 100 gives 1. NaN, from a value that is
 * no number, becomes 0.
 */
const share = (value: number, most: number) => Math.min(1, Math.max(0, value / most || 0));
