/** Pixels within the room. */
export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** A window's title, by which it is recognised, dragged and closed. */
const TITLE_PX = 44;
const ASIDE = { left: 24, top: 48 };
const GAP_PX = 8;

const hidesTitle = (upper: Box, lower: Box): boolean =>
  upper.left < lower.left + lower.width &&
  lower.left < upper.left + upper.width &&
  upper.top < lower.top + TITLE_PX &&
  lower.top < upper.top + upper.height;

/** Where a window opens without hiding another one's title: a little aside, or beside it where the room is low. */
export function freePlace(wanted: Box, others: readonly Box[], room: Box): Pick<Box, 'left' | 'top'> {
  const isFree = (place: Box) =>
    place.left >= room.left &&
    place.left + place.width <= room.left + room.width &&
    place.top + place.height <= room.top + room.height &&
    !others.some((other) => hidesTitle(place, other));
  const places = [wanted];
  for (let step = 1; step <= others.length; step += 1) {
    places.push({ ...wanted, left: wanted.left + step * ASIDE.left, top: wanted.top + step * ASIDE.top });
  }
  for (const other of others) {
    places.push({ ...wanted, left: other.left + other.width + GAP_PX });
    places.push({ ...wanted, left: other.left - wanted.width - GAP_PX });
  }
  return places.find(isFree) ?? places[Math.min(1, others.length)]!;
}
