import { paintElement, type PictureSource } from './draw/paint';
import { LEAST_SAVED_PIXELS } from './draw/pictures';
import type { Surface } from './draw/surface';
import type { BoardElement, PictureElement } from './model/elements';
import type { BoardView } from './view';

/** A saved board waits so long for its pictures. */
const PICTURES_MS = 15_000;

/** Painted, one that isn't would make the whole board unreadable. */
function isReadable(picture: CanvasImageSource): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  // Outside of the canvas, so that it isn't decoded.
  context.drawImage(picture, 1, 1);
  try {
    context.getImageData(0, 0, 1, 1);
    return true;
  } catch {
    return false;
  }
}

/**
 * Renders the shown page to a PNG: background, courseware and drawings. Equal boards give equal pictures. Another page
 * may be shown before the pictures of this one are there.
 */
export async function takeSnapshot(
  surface: Surface,
  view: BoardView,
  elements: readonly BoardElement[],
): Promise<string> {
  const width = Math.max(LEAST_SAVED_PIXELS, Math.round(surface.frame.clientWidth * devicePixelRatio));
  const height = Math.round(width / surface.aspect);

  function paintBackground(): CanvasRenderingContext2D {
    const canvas = document.createElement('canvas');
    canvas.width = width;
    canvas.height = height;
    const context = canvas.getContext('2d')!;
    // Through a board without a colour the page's shows: what is drawn for it can't be seen on another.
    for (const { backgroundColor } of [getComputedStyle(surface.frame), surface.background.style]) {
      context.fillStyle = backgroundColor || 'transparent';
      context.fillRect(0, 0, width, height);
    }
    return context;
  }

  let context = paintBackground();
  try {
    view.drawBelow(context, width, height);
    context.getImageData(0, 0, 1, 1);
  } catch {
    // A video from another origin may not be read back: courseware and video are left out.
    context = paintBackground();
  }
  const { pictures } = surface.canvases;
  await pictures.ready(
    elements.filter((element): element is PictureElement => element.kind === 'picture'),
    PICTURES_MS,
  );
  const readable: PictureSource = (element) => {
    const picture = pictures.get(element);
    return picture && isReadable(picture) ? picture : undefined;
  };
  for (const element of elements) paintElement(context, element, { width, height }, readable);
  return context.canvas.toDataURL('image/png');
}
