import type { ScreenPicture } from '@common/channels';
import type { Bounds } from '@common/geometry';

async function loadPicture(address: string): Promise<ImageBitmap> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`The picture of the screen is not there: ${answer.status}`);
  return createImageBitmap(await answer.blob());
}

/** Draws what the display showed, in its own pixels. */
export async function drawStill(canvas: HTMLCanvasElement, picture: ScreenPicture): Promise<void> {
  const loaded = await Promise.all(picture.parts.map(({ address }) => loadPicture(address)));
  canvas.width = picture.width;
  canvas.height = picture.height;
  const context = canvas.getContext('2d')!;
  picture.parts.forEach(({ x, y }, index) => context.drawImage(loaded[index]!, x, y));
  loaded.forEach((bitmap) => bitmap.close());
}

/** A region of the shown canvas as a picture of its own, with all the pixels that the display has there. */
export function cutOut(canvas: HTMLCanvasElement, region: Bounds): HTMLCanvasElement {
  const scale = canvas.width / canvas.clientWidth;
  const [left, top] = [Math.round(region.x * scale), Math.round(region.y * scale)];
  const cut = document.createElement('canvas');
  cut.width = Math.max(1, Math.round((region.x + region.width) * scale) - left);
  cut.height = Math.max(1, Math.round((region.y + region.height) * scale) - top);
  cut.getContext('2d')!.drawImage(canvas, -left, -top);
  return cut;
}
