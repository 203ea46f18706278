import type { Surface } from './draw/surface';
import type { BoardView } from './view';

/**
 * The shown page as one PNG: background, courseware and drawings. What cannot be read back is left out
 * rather than losing the whole picture.
 */
export function takeSnapshot(surface: Surface, view: BoardView, background: string): string {
  surface.canvases.flush();
  const { settled, live } = surface.canvases;
  const layers = [
    (context: CanvasRenderingContext2D) => view.courseware.drawOn(context, settled.width, settled.height),
    (context: CanvasRenderingContext2D) => view.media.drawOn(context, settled.width, settled.height),
    (context: CanvasRenderingContext2D) => context.drawImage(settled, 0, 0),
    (context: CanvasRenderingContext2D) => context.drawImage(live, 0, 0),
  ];
  const paint = (chosen: typeof layers) => {
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, settled.width);
    canvas.height = Math.max(1, settled.height);
    const context = canvas.getContext('2d')!;
    context.fillStyle = background;
    context.fillRect(0, 0, canvas.width, canvas.height);
    for (const layer of chosen) layer(context);
    return canvas.toDataURL('image/png');
  };
  const readable = layers.filter((layer) => {
    try {
      paint([layer]);
      return true;
    } catch {
      return false;
    }
  });
  return paint(readable);
}
