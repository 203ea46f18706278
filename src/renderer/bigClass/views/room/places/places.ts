import { MINIMUM_TILE_SIZE } from '@classroom/constants';
import { toPercent } from '@foundation/utilities/dom-metrics';
import { BAR_SPACE_PX } from '../../../tool-window/bar-space';

/** Pixels within the room. */
export interface Rect {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Where the room's parts are. */
export interface RoomAreas {
  room: Rect;
  /** Everything below the members. */
  body: Rect;
  /** The drawn area itself, which is the same for everybody. */
  board: Rect;
}

/** Places are sent as parts of the room without a bar of this width, whatever width the bar has here. */
const SENT_BAR_WIDTH_PX = 40;
const FULL = 100;

/**
 * Where a video stands, as it travels: percentages of the room (`left` …) and of its lower part (`x` …), both
 * without the bar, and of the board. Only the last is the same place in windows of different shapes.
 */
type DragData = Record<'w' | 'h' | 'x' | 'y' | keyof Rect, string> & {
  board: Record<keyof Rect, string>;
};

const withoutBar = (area: Rect): Rect => ({
  ...area,
  left: area.left + SENT_BAR_WIDTH_PX,
  width: area.width - SENT_BAR_WIDTH_PX,
});

const partOf = (tile: Rect, area: Rect): Record<keyof Rect, string> => ({
  left: toPercent(tile.left - area.left, area.width),
  top: toPercent(tile.top - area.top, area.height),
  width: toPercent(tile.width, area.width),
  height: toPercent(tile.height, area.height),
});

export function toDragData(tile: Rect, { room, body, board }: RoomAreas): DragData {
  const { left: x, top: y, width: w, height: h } = partOf(tile, withoutBar(body));
  return { x, y, w, h, ...partOf(tile, withoutBar(room)), board: partOf(tile, board) };
}

function within(part: unknown, area: Rect): Rect | undefined {
  const { left, top, width, height } = (part ?? {}) as Record<keyof Rect, unknown>;
  const [x, y, w, h] = [left, top, width, height].map((text) => parseFloat(String(text)) / FULL);
  if (![x, y, w, h].every(Number.isFinite) || w! <= 0 || h! <= 0) return undefined;
  return {
    left: area.left + x! * area.width,
    top: area.top + y! * area.height,
    width: w! * area.width,
    height: h! * area.height,
  };
}

/** Nothing when the text, which another client wrote, names no place. */
export function fromDragData(dragData: string, areas: RoomAreas): Rect | undefined {
  let data: Partial<DragData> | null;
  try {
    data = JSON.parse(dragData);
  } catch {
    return undefined;
  }
  const tile = within(data?.board, areas.board) ?? within(data, withoutBar(areas.room));
  return tile && keepInside(tile, areas);
}

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));

/** Below the members and between the bars. */
const betweenBars = ({ body }: RoomAreas): Rect => ({
  ...body,
  left: body.left + BAR_SPACE_PX,
  width: body.width - 2 * BAR_SPACE_PX,
});

/** Large enough to be seen, and over nothing but the board. */
export function keepInside(tile: Rect, areas: RoomAreas): Rect {
  const free = betweenBars(areas);
  const width = clamp(tile.width, Math.min(MINIMUM_TILE_SIZE.width, free.width), free.width);
  const height = clamp(tile.height, Math.min(MINIMUM_TILE_SIZE.height, free.height), free.height);
  return {
    left: clamp(tile.left, free.left, free.left + free.width - width),
    top: clamp(tile.top, free.top, free.top + free.height - height),
    width,
    height,
  };
}

/** A tile that reaches so far into the strip belongs there. */
const STRIP_REACH_PX = 25;

export const isInStrip = (tile: Rect, { body }: RoomAreas): boolean =>
  tile.top < body.top - STRIP_REACH_PX || tile.top + tile.height <= body.top;

const MOST_IN_ONE_ROW = 3;
const GAP_PX = 8;

/**
 * Cell of the grid in which `count` videos share the board; a last row that isn't full stands in the middle.
 * There are more than six when two teachers fill the last place at once.
 */
export function gridCell(index: number, count: number, board: Rect): Rect {
  const rows = count > MOST_IN_ONE_ROW ? 2 : 1;
  const columns = Math.ceil(count / rows);
  const width = (board.width - (columns - 1) * GAP_PX) / columns;
  const height = (board.height - (rows - 1) * GAP_PX) / rows;
  const row = Math.floor(index / columns);
  const inRow = Math.min(columns, count - row * columns);
  const column = (index % columns) + (columns - inRow) / 2;
  return {
    left: board.left + column * (width + GAP_PX),
    top: board.top + row * (height + GAP_PX),
    width,
    height,
  };
}

/** Edges that a handle moves: -1 left or up, 1 right or down, 0 none. */
export interface Edges {
  x: -1 | 0 | 1;
  y: -1 | 0 | 1;
}

/** The opposite edges stay where they are. */
export function resize(
  tile: Rect,
  { x, y }: Edges,
  travel: { x: number; y: number },
  areas: RoomAreas,
): Rect {
  const free = betweenBars(areas);
  const right = tile.left + tile.width;
  const bottom = tile.top + tile.height;
  const mostWidth = x < 0 ? right - free.left : free.left + free.width - tile.left;
  const mostHeight = y < 0 ? bottom - free.top : free.top + free.height - tile.top;
  const width = x ? clamp(tile.width + x * travel.x, MINIMUM_TILE_SIZE.width, mostWidth) : tile.width;
  const height = y ? clamp(tile.height + y * travel.y, MINIMUM_TILE_SIZE.height, mostHeight) : tile.height;
  return { left: x < 0 ? right - width : tile.left, top: y < 0 ? bottom - height : tile.top, width, height };
}
