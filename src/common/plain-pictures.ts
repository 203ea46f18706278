import type { Size } from './geometry';
import { parsedJson } from './parsed-json';

/** Kind of the items of a class's message that are pictures. */
export const PICTURE_ITEM = 101;
/** `action` of a board's change that adds a picture. */
const ADDED = 5;

const PLAIN_FILE = /\.(jpe?g|jfif|png|gif|webp|bmp)$/i;
/** Of a phone's largest photos. A file of some kilobytes can hold more, and would keep a page busy for minutes. */
const MOST_PIXELS = 8192 * 6144;

export const isTooLarge = ({ width, height }: Size): boolean => width * height > MOST_PIXELS;

/** For file dialogs. */
export const PLAIN_TYPES = 'image/jpeg,image/png,image/gif,image/webp,image/bmp';

/**
 * Whether students and viewers may send this picture. A drawing (SVG) of two kilobytes can keep every page that shows
 * it busy for hours.
 */
export function isPlainPicture(address: unknown): boolean {
  if (typeof address !== 'string' || !URL.canParse(address)) return false;
  const { protocol, pathname } = new URL(address);
  return /^https?:$/.test(protocol) && PLAIN_FILE.test(pathname);
}

/** Of an item of a class's message, an entry of a live's, and a change of the board. */
function addressesIn(entry: Record<string, unknown> | null | undefined): unknown[] {
  const { type, content, DownUrl, action, url } = entry ?? {};
  return [Number(type) === PICTURE_ITEM && content, DownUrl, Number(action) === ADDED && url];
}

/** Whether all pictures in a list are plain ones. The list may be JSON text; anything else holds no pictures. */
export function hasOnlyPlainPictures(content: unknown): boolean {
  const list = parsedJson<Record<string, unknown>[]>(content);
  if (!Array.isArray(list)) return true;
  return list.flatMap(addressesIn).every((address) => !address || isPlainPicture(address));
}
