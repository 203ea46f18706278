import type { PictureEffects } from './messages';
import { OPAQUE } from './pixels';

const WHITE = 0xffffff;
const RED = 0xff5a4a;

/** Light that falls softly on a colour: both from 0 to 1. */
export function softLight(under: number, light: number): number {
  if (light <= 0.5) return under - (1 - 2 * light) * under * (1 - under);
  const bright = under <= 0.25 ? ((16 * under - 12) * under + 4) * under : Math.sqrt(under);
  return under + (2 * light - 1) * (bright - under);
}

/** For each channel: what becomes of its 256 values, already in their place of a pixel. */
export interface Tone {
  red: Uint32Array;
  green: Uint32Array;
  blue: Uint32Array;
}

/** Brightness, warmth and tint as one step; undefined where nothing changes. */
export function toneOf({ brightness, warmth, tint }: PictureEffects): Tone | undefined {
  const veils = [
    { color: WHITE, strength: 0.6 * brightness },
    { color: RED, strength: 0.4 * warmth },
    { color: Number.parseInt(tint?.color.slice(1) ?? '0', 16), strength: 0.6 * (tint?.strength ?? 0) },
  ].filter(({ strength }) => strength > 0);
  if (veils.length === 0) return undefined;
  /** `from`: place of the channel in a veil's colour; `to`: in a pixel. */
  const channel = (from: number, to: number, rest = 0) =>
    Uint32Array.from({ length: 256 }, (_, value) => {
      const changed = veils.reduce((under, { color, strength }) => {
        const lit = softLight(under, ((color >> from) & 255) / 255);
        return under + strength * (lit - under);
      }, value / 255);
      return ((Math.round(255 * changed) << to) | rest) >>> 0;
    });
  return { red: channel(16, 0), green: channel(8, 8), blue: channel(0, 16, OPAQUE) };
}
