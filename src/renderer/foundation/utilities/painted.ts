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

/** Hides an element that is closing, and settles when it is to be seen no more. Fading takes seconds on a busy machine. */
export async function vanished(element: HTMLElement | null): Promise<void> {
  if (element) element.style.visibility = 'hidden';
  for (let frames = 0; frames < FRAMES_BEHIND; frames++) await painted();
}
