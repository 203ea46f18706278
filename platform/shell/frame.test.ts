/*
 * Feeds a Frame scripted window answers through a fake pipe, so no browser is involved.
 */
import { expect, test } from 'vitest';
import type { DevToolsPipe } from './devtools';
import { Frame } from './frame';

test('a window has left the full screen only when it has its smaller size too', async () => {
  const seen = (windowState: string, width: number) => ({
    windowId: 1,
    bounds: { left: 0, top: 0, width, height: 600, windowState },
  });
  // The look that setState makes before it acts takes the maximized entry.
  const looks = [seen('maximized', 1920), seen('normal', 1920), seen('normal', 1920), seen('normal', 800)];
  // The last answer is never used up, so further looks keep seeing it.
  const send = async (method: string) =>
    method === 'Browser.getWindowForTarget' && (looks.length > 1 ? looks.shift() : looks[0]);
  const frame = new Frame({ send } as unknown as DevToolsPipe, 'window', () => undefined);
  await frame.setState('normal');
  expect(frame.bounds.width).toBe(800);
  frame.close();
});
