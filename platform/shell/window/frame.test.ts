import { expect, test } from 'vitest';
import type { DevToolsPipe } from '../browser/devtools';
import { Frame } from './frame';

test('a window has left the full screen only when it has its smaller size too', async () => {
  const seen = (windowState: string, width: number) => ({
    windowId: 1,
    bounds: { left: 0, top: 0, width, height: 600, windowState },
  });
  const looks = [seen('maximized', 1920), seen('normal', 1920), seen('normal', 1920), seen('normal', 800)];
  const send = async (method: string) =>
    method === 'Browser.getWindowForTarget' && (looks.length > 1 ? looks.shift() : looks[0]);
  const frame = new Frame({ send } as unknown as DevToolsPipe, 'window', () => undefined);
  await frame.setState('normal');
  expect(frame.bounds.width).toBe(800);
  frame.close();
});

test('a corrected size takes back no move that is under way', async () => {
  const sent: unknown[] = [];
  const bounds = { left: 10, top: 20, width: 300, height: 700, windowState: 'normal' };
  const send = async (method: string, values: { bounds?: object }) => {
    if (method === 'Browser.setWindowBounds') {
      sent.push(values.bounds);
      Object.assign(bounds, values.bounds);
    }
    return { windowId: 1, bounds: { ...bounds } };
  };
  const frame = new Frame({ send } as unknown as DevToolsPipe, 'window', () => undefined);
  await frame.move({ width: 300, height: 500 });
  await frame.move({ x: 30.4, y: 40 });
  expect(sent).toEqual([
    { width: 300, height: 500 },
    { left: 30, top: 40 },
  ]);
  frame.close();
});
