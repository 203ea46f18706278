/*
 * Runs `Frame` against small fakes of the DevTools pipe that answer its bounds query and, in most
 * tests, apply the bounds it sets. `Frame` learns of a change only by asking again, so each fake
 * decides what the next look finds. The fakes keep their bounds in mutable objects, which lets a
 * test play the user by changing them between calls. Closing the frame clears the timer of its
 * next look.
 */
import { expect, test, vi } from 'vitest';
import type { DevToolsPipe } from '../browser/devtools';
import { Frame } from './frame';

test('a window has left the full screen only when it has its smaller size too', async () => {
  const seen = (windowState: string, width: number) => ({
    windowId: 1,
    bounds: { left: 0, top: 0, width, height: 600, windowState },
  });
  const looks = [seen('maximized', 1920), seen('normal', 1920), seen('normal', 1920), seen('normal', 800)];
  // The last look stays in the list and is repeated, so further queries still get an answer.
  const send = async (method: string) =>
    method === 'Browser.getWindowForTarget' && (looks.length > 1 ? looks.shift() : looks[0]);
  const frame = new Frame({ send } as unknown as DevToolsPipe, 'window', () => undefined);
  await frame.setState('normal');
  // The second look is already `normal` but still 1920 wide, the size noted before the request;
  // stopping there would give 1920.
  expect(frame.bounds.width).toBe(800);
  frame.close();
});

test('a window fills the screen though the first request for it is lost', async () => {
  const bounds = { left: 0, top: 0, width: 800, height: 600, windowState: 'normal' };
  let requests = 0;
  const send = async (method: string, values: { bounds?: object }) => {
    // The first request is counted but not applied, so `setState` polls for its full second before
    // asking again.
    if (method === 'Browser.setWindowBounds' && ++requests > 1) Object.assign(bounds, values.bounds);
    return { windowId: 1, bounds: { ...bounds } };
  };
  const frame = new Frame({ send } as unknown as DevToolsPipe, 'window', () => undefined);
  await frame.setState('maximized');
  expect([frame.state, requests]).toEqual(['maximized', 2]);
  frame.close();
});

/** A browser whose windows are a little larger than asked for, and grow when they are moved without a size. */
function scaledBrowser() {
  const bounds = { left: 10, top: 20, width: 301, height: 701, windowState: 'normal' };
  const sent: object[] = [];
  const send = async (method: string, values: { bounds?: Partial<typeof bounds> }) => {
    if (method === 'Browser.setWindowBounds') {
      // A request without a size starts from the enlarged one: 301 would become 302, then 303.
      const { width = bounds.width, height = bounds.height } = values.bounds!;
      Object.assign(bounds, values.bounds, { width: width + 1, height: height + 1 });
      sent.push(values.bounds!);
    }
    return { windowId: 1, bounds: { ...bounds } };
  };
  return { bounds, sent, pipe: { send } as unknown as DevToolsPipe };
}

test('a corrected size takes back no move that is under way, and a drag enlarges no window', async () => {
  const { pipe, sent, bounds } = scaledBrowser();
  const frame = new Frame(pipe, 'window', () => undefined);
  await frame.move({ width: 300, height: 500 });
  // The browser now reports 301 by 501, within two pixels of the kept 300 by 500, so each step
  // sends the kept size again.
  for (const x of [30.4, 40, 50, 60]) await frame.move({ x, y: 40 });
  expect(sent.slice(0, 2)).toEqual([
    { width: 300, height: 500 },
    { left: 30, top: 40, width: 300, height: 500 },
  ]);
  expect(frame.bounds).toEqual({ x: 60, y: 40, width: 300, height: 500 });
  // Its user makes it larger and drags it on.
  bounds.width = 350;
  // 350 is too far from the kept 300 to be rounding, so it becomes the new kept width.
  await frame.move({ x: 70 });
  await frame.move({ x: 80 });
  expect([frame.bounds.width, bounds.width]).toEqual([350, 351]);
  frame.close();
});

test('after a size that the browser refused, a drag keeps the size that the user gives the window', async () => {
  const { pipe, bounds } = scaledBrowser();
  const frame = new Frame(pipe, 'window', () => undefined);
  await frame.look();
  const refusal = vi.spyOn(pipe, 'send').mockResolvedValueOnce({ windowId: 1, bounds });
  // `move` looks twice, once itself and once in `setState`; the third call is the resize.
  refusal.mockResolvedValueOnce({ windowId: 1, bounds }).mockRejectedValueOnce(new Error('is maximised'));
  await expect(frame.move({ width: 500 })).rejects.toThrow('is maximised');
  // The refused 500 is still kept here, but no resize is pending, so the next move replaces it
  // with 400.
  bounds.width = 400;
  await frame.move({ x: 70 });
  expect(frame.bounds.width).toBe(400);
  frame.close();
});

test('a window that comes back from the taskbar is noticed though its page says nothing', async () => {
  const { pipe, bounds } = scaledBrowser();
  const frame = new Frame(pipe, 'window', () => undefined);
  bounds.windowState = 'minimized';
  await frame.look();
  expect(frame.state).toBe('minimized');
  bounds.windowState = 'normal';
  // Nothing calls `look` here: a minimised frame sets a timer for its own next look.
  await expect.poll(() => frame.state).toBe('normal');
  frame.close();
});
