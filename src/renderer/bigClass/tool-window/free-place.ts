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

/** Pixels of the others' titles that it hides. */
function hiddenTitles(upper: Box, others: readonly Box[]): number {
  const hidden = others
    .filter((other) => covers(upper, other, TITLE_PX))
    .map(({ left, width }) => Math.min(left + width, upper.left + upper.width) - Math.max(left, upper.left));
  return hidden.reduce((sum, width) => sum + width, 0);
}

/** Where a window opens: beside the others, or a little aside, where it hides no title, or as little as it can. */
export function freePlace(usual: Box, others: readonly Box[], room: Box): Pick<Box, 'left' | 'top'> {
  const lowest = room.top + room.height - usual.height;
  const wanted = { ...usual, top: Math.max(room.top, Math.min(usual.top, lowest)) };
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
  const atEdge = [room.left + room.width - wanted.width, room.left].map((left) => ({ ...wanted, left }));
  const places = [wanted, ...beside, ...aside, ...atEdge].filter(isInRoom);
  return (
    places.find((place) => !others.some((other) => covers(place, other, other.height))) ??
    places.toSorted((one, other) => hiddenTitles(one, others) - hiddenTitles(other, others))[0] ??
    wanted
  );
}
