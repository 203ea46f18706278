import { promiseTimeout } from '@vueuse/core';

const LONGEST_PAINT_MS = 3000;
/** A busy browser shows a page some frames after it was drawn. */
const FRAMES_BEHIND = 3;

/** Settles when the next frame stands on the screen. A window that nobody sees paints none. */
export async function painted(): Promise<void> {
  if (document.hidden) return;
  const frames = new Promise<void>((done) =>
    requestAnimationFrame(() => requestAnimationFrame(() => done())),
  );
  await Promise.race([frames, promiseTimeout(LONGEST_PAINT_MS)]);
}

/** Settles when an element that fades out is to be seen no more. */
export async function vanished(element: Element | null): Promise<void> {
  while (element?.isConnected && !document.hidden) await painted();
  for (let frames = 0; frames < FRAMES_BEHIND; frames++) await painted();
}
