/*
 * Describes the selectable picture levels, from 720p at 1000 kbit/s to 1080p at 3200, and names
 * three of them by their index.
 */
import type { TextKey } from '@foundation/language';

interface Definition {
  width: number;
  height: number;
  /** kbit/s */
  bitrate: number;
  framerate: number;
  name: TextKey;
}

/** The picture that viewers get, by level. */
export const DEFINITIONS: readonly Definition[] = [
  { width: 1280, height: 720, bitrate: 1000, framerate: 24, name: 'l_smooth' },
  { width: 1920, height: 1080, bitrate: 1600, framerate: 24, name: 'l_standard' },
  { width: 1920, height: 1080, bitrate: 2400, framerate: 24, name: 'l_high' },
  { width: 1920, height: 1080, bitrate: 3200, framerate: 30, name: 'l_super' },
];

/**
 * These are positions in DEFINITIONS, so adding, removing or reordering entries means adjusting
 * them; 2 is "l_high" and 3 is the last entry.
 */
export const LOWEST_DEFINITION = 0;
export const USUAL_DEFINITION = 2;
export const HIGHEST_DEFINITION = 3;
