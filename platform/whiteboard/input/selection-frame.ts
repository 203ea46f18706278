/*
 * Shows a box as a DOM outline in the given layer and tells which corner handle an event hits. The
 * outline is in the page only between show and hide, and cornerAt finds nothing without it.
 */
import { GRID } from '../wire';
import type { Box } from '../model/elements';

const REACH_PIXELS = 6;

/** 0 left or top, 1 right or bottom. */
export interface Corner {
  x: 0 | 1;
  y: 0 | 1;
}

/**
 * The order also numbers the handles: cornerAt uses the index of a handle to look up its corner.
 */
const CORNERS: Corner[] = [
  { x: 0, y: 0 },
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: 1, y: 1 },
];

/** Outline of the selection with a handle at each corner. */
export class SelectionFrame {
  private readonly outline = document.createElement('div');
  private readonly handles = CORNERS.map(({ x, y }) => {
    const handle = document.createElement('div');
    handle.className = 'handle';
    handle.style.left = `${x * 100}%`;
    handle.style.top = `${y * 100}%`;
    return handle;
  });

  constructor(private readonly layer: HTMLElement) {}

  /** `isSelecting`: the frame with which the user is selecting, without handles. */
  show({ x, y, w, h }: Box, isSelecting = false): void {
    this.outline.className = isSelecting ? 'selection frame' : 'selection';
    // A dot has no size to change.
    const isDot = w === 0 && h === 0;
    this.outline.replaceChildren(...(isSelecting || isDot ? [] : this.handles));
    // left and top take the centre of the box, not its corner: x 1000 and w 400 give 1200. All
    // values are shares of GRID, so the outline follows the size of its container.
    Object.assign(this.outline.style, {
      left: `${((x + w / 2) / GRID) * 100}%`,
      top: `${((y + h / 2) / GRID) * 100}%`,
      width: `${(w / GRID) * 100}%`,
      height: `${(h / GRID) * 100}%`,
    });
    if (!this.outline.isConnected) this.layer.append(this.outline);
  }

  hide(): void {
    this.outline.remove();
  }

  cornerAt({ clientX, clientY }: PointerEvent): Corner | undefined {
    if (!this.outline.isConnected) return undefined;
    const index = this.handles.findIndex((handle) => {
      const { left, right, top, bottom } = handle.getBoundingClientRect();
      return (
        clientX >= left - REACH_PIXELS &&
        clientX <= right + REACH_PIXELS &&
        clientY >= top - REACH_PIXELS &&
        clientY <= bottom + REACH_PIXELS
      );
    });
    // No hit gives index -1 and thus undefined. Where the handles of a small box overlap, the
    // first in CORNERS wins.
    return CORNERS[index];
  }
}
