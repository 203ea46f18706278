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

/** `height` of the lower one that must stay in sight. */
const covers = (upper: Box, lower: Box, height: number): boolean =>
  upper.left < lower.left + lower.width &&
  lower.left < upper.left + upper.width &&
  upper.top < lower.top + height &&
  lower.top < upper.top + upper.height;

/** Where a window opens: beside the others, or a little aside, where it hides no title. */
export function freePlace(wanted: Box, others: readonly Box[], room: Box): Pick<Box, 'left' | 'top'> {
  const isInRoom = ({ left, top, width, height }: Box) =>
    left >= room.left &&
    top >= room.top &&
    left + width <= room.left + room.width &&
    top + height <= room.top + room.height;
  const beside = others.flatMap((other) => [
    { ...wanted, left: other.left + other.width + GAP_PX },
    { ...wanted, left: other.left - wanted.width - GAP_PX },
  ]);
  const aside = others.map((_other, index) => ({
    ...wanted,
    left: wanted.left + (index + 1) * ASIDE.left,
    top: wanted.top + (index + 1) * ASIDE.top,
  }));
  const places = [wanted, ...beside, ...aside].filter(isInRoom);
  return (
    places.find((place) => !others.some((other) => covers(place, other, other.height))) ??
    places.find((place) => !others.some((other) => covers(place, other, TITLE_PX))) ??
    aside[0] ??
    wanted
  );
}
