import { GRID, type Point } from '../wire';
import { intersects, type BoardElement, type Box } from '../model/elements';
import { touches } from '../model/hit';
import type { PointerStep, Tool, ToolHost } from './tool';

const REACH = 60;
const LEAST_SIDE = 50;
const HANDLE_PIXELS = 10;

type Grip =
  | { kind: 'frame'; from: Point }
  | { kind: 'move'; from: Point; boxes: Box[] }
  | { kind: 'size'; from: Point; boxes: Box[]; around: Box };

function around(boxes: Box[]): Box {
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  return {
    x,
    y,
    w: Math.max(...boxes.map((box) => box.x + box.w)) - x,
    h: Math.max(...boxes.map((box) => box.y + box.h)) - y,
  };
}

/** Selects by a click or, where allowed, by a frame; moves what is selected and sizes it by its corner. */
export class SelectTool implements Tool {
  private selected: BoardElement[] = [];
  private grip?: Grip;
  private readonly outline = document.createElement('div');
  private readonly handle = document.createElement('div');

  constructor(
    private readonly host: ToolHost,
    private readonly withFrame: boolean,
  ) {
    Object.assign(this.outline.style, {
      position: 'absolute',
      border: '1.5px dashed #2d7ff9',
      boxSizing: 'border-box',
      display: 'none',
    });
    Object.assign(this.handle.style, {
      position: 'absolute',
      right: `-${HANDLE_PIXELS / 2}px`,
      bottom: `-${HANDLE_PIXELS / 2}px`,
      width: `${HANDLE_PIXELS}px`,
      height: `${HANDLE_PIXELS}px`,
      background: '#fff',
      border: '1.5px solid #2d7ff9',
      borderRadius: '2px',
      boxSizing: 'border-box',
    });
    this.outline.append(this.handle);
    host.surface.tools.append(this.outline);
  }

  down(at: PointerStep): void {
    const from = { x: at.x, y: at.y };
    const boxes = this.selected.map(({ box }) => ({ ...box }));
    if (boxes.length > 0) {
      const all = around(boxes);
      if (this.isOnHandle(at.event)) {
        this.grip = { kind: 'size', from, boxes, around: all };
        return;
      }
      if (intersects(all, { ...from, w: 0, h: 0 })) {
        this.grip = { kind: 'move', from, boxes };
        return;
      }
    }
    const hit = this.elementAt(from);
    this.select(hit ? [hit] : []);
    if (hit) this.grip = { kind: 'move', from, boxes: [{ ...hit.box }] };
    else if (this.withFrame) this.grip = { kind: 'frame', from };
  }

  move(points: Point[]): void {
    const at = points.at(-1);
    const { grip } = this;
    if (!grip || !at) return;
    if (grip.kind === 'frame') {
      this.outlineAt({
        x: Math.min(grip.from.x, at.x),
        y: Math.min(grip.from.y, at.y),
        w: Math.abs(at.x - grip.from.x),
        h: Math.abs(at.y - grip.from.y),
      });
      return;
    }
    const before = around(this.selected.map(({ box }) => box));
    this.selected.forEach((element, index) => {
      element.box = grip.kind === 'move' ? moved(grip, index, at) : sized(grip, index, at);
    });
    const after = around(this.selected.map(({ box }) => box));
    this.host.surface.canvases.redraw(before);
    this.host.surface.canvases.redraw(after);
    this.outlineAt(after);
  }

  up(at: PointerStep): void {
    this.move([at]);
    const { grip } = this;
    this.grip = undefined;
    if (!grip) return;
    if (grip.kind === 'frame') {
      const frame = around([
        { ...grip.from, w: 0, h: 0 },
        { x: at.x, y: at.y, w: 0, h: 0 },
      ]);
      this.select(this.changeable().filter(({ box }) => intersects(box, frame)));
      return;
    }
    const placements = (boxes: Box[]) =>
      this.selected.map(({ id }, index) => {
        const { x, y, w, h } = boxes[index]!;
        return {
          el: id,
          at: { x: Math.round(x), y: Math.round(y) },
          size: { w: Math.round(w), h: Math.round(h) },
        };
      });
    const back = placements(grip.boxes);
    const again = placements(this.selected.map(({ box }) => box));
    if (JSON.stringify(back) === JSON.stringify(again)) return;
    this.host.act({ action: 6, els: again });
    this.host.remember({ back: [{ action: 6, els: back }], again: [{ action: 6, els: again }] });
  }

  leave(): void {
    this.grip = undefined;
    this.select([]);
  }

  private changeable(): BoardElement[] {
    return this.host.page().elements.filter((element) => !element.hidden && this.host.mayChange(element));
  }

  private elementAt({ x, y }: Point): BoardElement | undefined {
    const { aspect } = this.host.surface;
    return this.changeable().findLast((element) => touches(element, x, y, REACH, aspect));
  }

  private select(elements: BoardElement[]): void {
    this.selected = elements;
    if (elements.length > 0) this.outlineAt(around(elements.map(({ box }) => box)));
    else this.outline.style.display = 'none';
    this.handle.style.display = elements.length > 0 ? 'block' : 'none';
  }

  private outlineAt({ x, y, w, h }: Box): void {
    Object.assign(this.outline.style, {
      display: 'block',
      left: `${(x / GRID) * 100}%`,
      top: `${(y / GRID) * 100}%`,
      width: `${(w / GRID) * 100}%`,
      height: `${(h / GRID) * 100}%`,
    });
  }

  private isOnHandle({ clientX, clientY }: PointerEvent): boolean {
    const { left, right, top, bottom } = this.handle.getBoundingClientRect();
    const reach = HANDLE_PIXELS / 2;
    return (
      clientX >= left - reach &&
      clientX <= right + reach &&
      clientY >= top - reach &&
      clientY <= bottom + reach
    );
  }
}

function moved(grip: Grip & { kind: 'move' }, index: number, at: Point): Box {
  const box = grip.boxes[index]!;
  return { ...box, x: box.x + at.x - grip.from.x, y: box.y + at.y - grip.from.y };
}

/** All selected elements grow together and keep their proportions. */
function sized(grip: Grip & { kind: 'size' }, index: number, at: Point): Box {
  const box = grip.boxes[index]!;
  const all = grip.around;
  const width = Math.max(LEAST_SIDE, all.w + at.x - grip.from.x);
  const height = Math.max(LEAST_SIDE, all.h + at.y - grip.from.y);
  const factor = Math.max(all.w > 0 ? width / all.w : 0, all.h > 0 ? height / all.h : 0) || 1;
  return {
    x: all.x + (box.x - all.x) * factor,
    y: all.y + (box.y - all.y) * factor,
    w: box.w * factor,
    h: box.h * factor,
  };
}
