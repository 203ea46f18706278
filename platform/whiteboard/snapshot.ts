import { paintElement } from './draw/paint';
import { LEAST_SAVED_PIXELS } from './draw/pictures';
import type { Surface } from './draw/surface';
import type { BoardElement } from './model/elements';
import type { BoardView } from './view';

/**
 * Renders the shown page to a PNG: background, courseware and drawings. Equal boards give equal pictures. A
 * video from another origin may not be read back (tainted canvas); then courseware and video are left out.
 */
export function takeSnapshot(surface: Surface, view: BoardView, elements: readonly BoardElement[]): string {
  const width = Math.max(LEAST_SAVED_PIXELS, Math.round(surface.frame.clientWidth * devicePixelRatio));
  const height = Math.round(width / surface.aspect);

  function paint(below: boolean): string {
    const canvas = document.createElement('canvas');
    canvas.width = width;
    canvas.height = height;
    const context = canvas.getContext('2d')!;
    // Through a board without a colour the page's shows: what is drawn for it can't be seen on another.
    for (const { backgroundColor } of [getComputedStyle(surface.frame), surface.background.style]) {
      context.fillStyle = backgroundColor || 'transparent';
      context.fillRect(0, 0, width, height);
    }
    if (below) view.drawBelow(context, width, height);
    for (const element of elements) {
      paintElement(context, element, { width, height }, surface.canvases.pictures.get);
    }
    return canvas.toDataURL('image/png');
  }
  try {
    return paint(true);
  } catch {
    return paint(false);
  }
}
