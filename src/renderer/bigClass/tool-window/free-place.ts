import type { Bounds } from '@common/geometry';

/** A window's title, by which it is recognised, dragged and closed. */
const TITLE_PX = 44;
const ASIDE = { x: 24, y: 48 };
const GAP_PX = 8;

/** `height` of the lower one that must stay in sight. */
const covers = (upper: Bounds, lower: Bounds, height: number): boolean =>
  upper.x < lower.x + lower.width &&
  lower.x < upper.x + upper.width &&
  upper.y < lower.y + height &&
  lower.y < upper.y + upper.height;

/** Pixels of the others' titles that it hides. */
function hiddenTitles(upper: Bounds, others: readonly Bounds[]): number {
  const hidden = others
    .filter((other) => covers(upper, other, TITLE_PX))
    .map(({ x, width }) => Math.min(x + width, upper.x + upper.width) - Math.max(x, upper.x));
  return hidden.reduce((sum, width) => sum + width, 0);
}

/** As far as it fits; what is larger than the room begins with it. */
export function moveInto({ x, y, width, height }: Bounds, room: Bounds): Bounds {
  return {
    x: Math.max(room.x, Math.min(x, room.x + room.width - width)),
    y: Math.max(room.y, Math.min(y, room.y + room.height - height)),
    width,
    height,
  };
}

/**
 * Where a window opens: beside, below or above the others, or a little aside, where it hides no title, or as little as
 * it can. `over`: what lies above the room and would hide it.
 */
export function freePlace(
  usual: Bounds,
  others: readonly Bounds[],
  room: Bounds,
  over: readonly Bounds[] = [],
): Bounds {
  const wanted = moveInto(usual, room);
  const isInRoom = ({ x, y, width, height }: Bounds) =>
    x >= room.x && y >= room.y && x + width <= room.x + room.width && y + height <= room.y + room.height;
  const isFree = (place: Bounds, taken: readonly Bounds[]) =>
    !taken.some((other) => covers(place, other, other.height));
  const beside = others.flatMap((other) => [
    { ...wanted, x: other.x + other.width + GAP_PX },
    { ...wanted, x: other.x - wanted.width - GAP_PX },
  ]);
  const stacked = others.flatMap((other) => [
    { ...wanted, y: other.y + other.height + GAP_PX },
    { ...wanted, y: other.y - wanted.height - GAP_PX },
  ]);
  const aside = others.map((_other, index) => {
    const steps = index + 1;
    return moveInto({ ...wanted, x: wanted.x + steps * ASIDE.x, y: wanted.y + steps * ASIDE.y }, room);
  });
  const atEdge = [room.x + room.width - wanted.width, room.x].map((x) => ({ ...wanted, x }));
  const places = [wanted, ...beside, ...stacked, ...aside, ...atEdge].filter(
    (place) => isInRoom(place) && isFree(place, over),
  );
  return (
    places.find((place) => isFree(place, others)) ??
    places.toSorted((one, other) => hiddenTitles(one, others) - hiddenTitles(other, others))[0] ??
    wanted
  );
}
