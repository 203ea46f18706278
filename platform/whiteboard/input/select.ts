/*
 * Lets the user pick elements and drag them to a new place or size. down decides by what lies
 * under the pointer and stores this as the grip; move changes the elements' boxes only locally; up
 * sends the result and stores one undo step. grip.boxes holds the boxes from the start of the drag
 * and is matched to selected by index, so the selection must not change while a grip is in use.
 */
import { GRID, type Point } from '../wire';
import { intersects, paintedBox, union, type BoardElement, type Box } from '../model/elements';
import { touches } from '../model/hit';
import { SelectionFrame, type Corner } from './selection-frame';
import type { PointerStep, Tool, ToolHost } from './tool';

const REACH_PIXELS = 8;
const CLICK_PIXELS = 4;
const LEAST_SIDE = 50;
/** Least part of a moved element that stays on the board, so that it can be moved back. */
const LEFT_ON_BOARD = 200;

type Grip = { from: Point; boxes: Box[]; moved: boolean } & (
  { kind: 'frame' } | { kind: 'move' } | { kind: 'size'; corner: Corner }
);

/** Selects by click or, with `withFrame`, by a dragged frame; moves and resizes the selection. */
export class SelectTool implements Tool {
  private selected: BoardElement[] = [];
  private grip?: Grip;
  private readonly frame: SelectionFrame;

  constructor(
    private readonly host: ToolHost,
    private readonly withFrame: boolean,
  ) {
    this.frame = new SelectionFrame(host.surface.tools);
  }

  down(at: PointerStep): void {
    const from = { x: at.x, y: at.y };
    const corner = this.frame.cornerAt(at.event);
    const isInside = this.selected.length > 0 && intersects(this.around(), { ...from, w: 0, h: 0 });
    // A press inside the selection keeps it, so that several elements can be dragged together;
    // elsewhere the element under the pointer, if any, replaces it.
    if (!corner && !isInside) this.select(this.elementsAt(from));
    const boxes = this.selected.map(({ box }) => box);
    if (corner) this.grip = { kind: 'size', corner, from, boxes, moved: false };
    else if (boxes.length > 0) this.grip = { kind: 'move', from, boxes, moved: false };
    else if (this.withFrame) this.grip = { kind: 'frame', from, boxes, moved: false };
  }

  move(points: Point[]): void {
    const at = points.at(-1)!;
    const { grip } = this;
    if (!grip) return;
    const { surface } = this.host;
    const distance = Math.hypot((at.x - grip.from.x) * surface.aspect, at.y - grip.from.y);
    const isStart = !grip.moved;
    // Up to 4 pixels still count as a click; once passed, the grip stays moved even if the pointer
    // returns.
    if (isStart && distance <= surface.pixelsToGrid(CLICK_PIXELS)) return;
    grip.moved = true;
    if (grip.kind === 'frame') {
      this.frame.show(between(grip.from, at), true);
      return;
    }
    // Comes before the boxes change below, as paintedBox must give the old places.
    if (isStart) surface.canvases.redraw(this.selected.map(paintedBox));
    surface.canvases.hold(this.selected);
    // Computed from the boxes at the start, not from the last step, so limits and small errors
    // don't add up during a drag.
    const boxes =
      grip.kind === 'move' ? moved(grip.boxes, grip.from, at) : sized(grip.boxes, grip.corner, grip.from, at);
    this.selected.forEach((element, index) => (element.box = boxes[index]!));
    this.frame.show(this.around());
  }

  up(at: PointerStep): void {
    this.move([at]);
    const { grip } = this;
    this.grip = undefined;
    if (!grip) return;
    if (grip.kind === 'frame') {
      const frame = between(grip.from, at);
      this.select(grip.moved ? this.host.changeable().filter(({ box }) => intersects(box, frame)) : []);
    } else if (grip.moved) {
      this.host.surface.canvases.hold([]);
      this.keep(grip.boxes);
    } else if (grip.kind === 'move') {
      // A click inside a selection of several elements narrows it to the one under the pointer.
      this.select(this.elementsAt(at));
    }
  }

  hover(at: Point, event: PointerEvent): void {
    const corner = this.frame.cornerAt(event);
    const isInside = this.selected.length > 0 && intersects(this.around(), { ...at, w: 0, h: 0 });
    if (corner) this.host.showCursor(corner.x === corner.y ? 'nwse-resize' : 'nesw-resize');
    else this.host.showCursor(isInside || this.elementsAt(at).length > 0 ? 'move' : 'default');
  }

  leave(): void {
    // Must come before select, because it puts the old boxes back into the elements still
    // selected.
    this.letGo();
    this.select([]);
  }

  /** Updates the selection after others have moved or erased elements. */
  follow(): void {
    // A drag goes on undisturbed, since filtering would shift the indexes that grip.boxes relies
    // on.
    if (this.grip || this.selected.length === 0) return;
    const { drawings } = this.host.state;
    this.select(this.selected.filter(({ id, hidden }) => !hidden && drawings.find(id)));
  }

  /** Cancels a drag: the elements return to the position that the others see. */
  private letGo(): void {
    const { grip } = this;
    this.grip = undefined;
    if (!grip?.moved || grip.kind === 'frame') return;
    this.selected.forEach((element, index) => (element.box = grip.boxes[index]!));
    this.host.surface.canvases.hold([]);
    this.host.surface.canvases.redraw();
  }

  private keep(before: Box[]): void {
    const placements = (boxes: Box[]) =>
      this.selected.map(({ id }, index) => {
        const { x, y, w, h } = boxes[index]!;
        return {
          el: id,
          at: { x: Math.round(x), y: Math.round(y) },
          size: { w: Math.round(w), h: Math.round(h) },
        };
      });
    // Both records use whole grid units. The new places go through act although the boxes already
    // stand there, because the drag itself sent nothing.
    const back = { action: 6 as const, els: placements(before) };
    const again = { action: 6 as const, els: placements(this.selected.map(({ box }) => box)) };
    this.host.act(again);
    this.host.remember({ back, again });
  }

  /** The topmost element at this point, or none. */
  private elementsAt({ x, y }: Point): BoardElement[] {
    const { aspect } = this.host.surface;
    const reach = this.host.surface.pixelsToGrid(REACH_PIXELS);
    const hit = this.host.changeable().findLast((element) => touches(element, x, y, reach, aspect));
    return hit ? [hit] : [];
  }

  private around(): Box {
    // reduce has no start value and throws on an empty list, so callers first check that something
    // is selected.
    return this.selected.map(({ box }) => box).reduce(union);
  }

  private select(elements: BoardElement[]): void {
    this.selected = elements;
    if (elements.length > 0) this.frame.show(this.around());
    else this.frame.hide();
  }
}

function between(from: Point, to: Point): Box {
  return union({ x: from.x, y: from.y, w: 0, h: 0 }, { x: to.x, y: to.y, w: 0, h: 0 });
}

function moved(boxes: Box[], from: Point, to: Point): Box[] {
  const { x, y, w, h } = boxes.reduce(union);
  // Limits the joint box, not each element. A selection 1000 wide at x 100, dragged 2000 to the
  // left, stops at -800 with 200 units still on the board; dx is then -900 for each box, which
  // keeps their arrangement.
  const within = (place: number, side: number) =>
    Math.min(GRID - LEFT_ON_BOARD, Math.max(LEFT_ON_BOARD - side, place));
  const dx = within(x + to.x - from.x, w) - x;
  const dy = within(y + to.y - from.y, h) - y;
  return boxes.map((box) => ({ ...box, x: box.x + dx, y: box.y + dy }));
}

/** Scales all selected elements together, with the opposite corner fixed and the aspect ratio kept. */
function sized(boxes: Box[], corner: Corner, from: Point, to: Point): Box[] {
  const all = boxes.reduce(union);
  const fixed = { x: corner.x ? all.x : all.x + all.w, y: corner.y ? all.y : all.y + all.h };
  // Right and bottom corners grow with the pointer, left and top ones against it. The minimum also
  // keeps a drag beyond the fixed corner from turning the boxes over.
  const width = Math.max(LEAST_SIDE, all.w + (to.x - from.x) * (corner.x ? 1 : -1));
  const height = Math.max(LEAST_SIDE, all.h + (to.y - from.y) * (corner.y ? 1 : -1));
  // The larger ratio wins: 200 by 100, dragged by 100 and 10 at the lower right, gives 1.5 and
  // 1.1, so 300 by 150. A side of 0, as in a level line, has no say; if both are 0, the factor is
  // 1.
  const factor = Math.max(all.w > 0 ? width / all.w : 0, all.h > 0 ? height / all.h : 0) || 1;
  return boxes.map((box) => ({
    x: fixed.x + (box.x - fixed.x) * factor,
    y: fixed.y + (box.y - fixed.y) * factor,
    w: box.w * factor,
    h: box.h * factor,
  }));
}
