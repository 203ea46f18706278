import { GRID, type Extent, type Point } from './wire';

/** A new picture covers at most this part of the board. */
const LARGEST_PART = 0.6;

/** Where a picture appears: in the middle, with its own proportions. */
export async function fitPicture(url: string, aspect: number): Promise<{ at: Point; size: Extent }> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = url;
  await picture.decode();
  const proportion = picture.naturalWidth / picture.naturalHeight / aspect;
  const width = LARGEST_PART * Math.min(1, proportion);
  const height = width / proportion;
  return {
    at: { x: Math.round(((1 - width) / 2) * GRID), y: Math.round(((1 - height) / 2) * GRID) },
    size: { w: Math.round(width * GRID), h: Math.round(height * GRID) },
  };
}

/** 16 hex digits, the same for the same address at every member. */
export function addressHash(address: string): string {
  let high = 0xdeadbeef;
  let low = 0x41c6ce57;
  for (let index = 0; index < address.length; index += 1) {
    const unit = address.charCodeAt(index);
    high = Math.imul(high ^ unit, 2654435761);
    low = Math.imul(low ^ unit, 1597334677);
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909);
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909);
  return [high, low].map((part) => (part >>> 0).toString(16).padStart(8, '0')).join('');
}
