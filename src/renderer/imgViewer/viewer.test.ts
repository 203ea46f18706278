/*
 * Tests the geometry functions by themselves, then follows one viewer through loading, zooming,
 * failing and closing. A fake shell delivers the messages and records what the viewer sends.
 */
import { effectScope } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '@foundation/testing/fake-shell';
import { fit, limited, zoomed } from './picture';
import { useViewer } from './use-viewer';

let shell: FakeShell;
beforeEach(() => {
  // The zoom pause is measured with performance.now, so faking that clock lets the test decide
  // when 300 ms have passed.
  vi.useFakeTimers({ toFake: ['performance'] });
  shell = installFakeShell();
});
afterEach(() => vi.useRealTimers());

test('pictures are fitted into the window', () => {
  expect(fit({ width: 100, height: 419 })).toEqual({ width: 100, height: 419 });
  // The width is the tighter side: 752 / 1504 halves the picture, so 100 becomes 50.
  expect(fit({ width: 1504, height: 100 })).toEqual({ width: 752, height: 50 });
});

test('zoom steps up are undone by steps down', () => {
  const up = [1];
  while (up.at(-1)! < 10) up.push(zoomed(up.at(-1)!, 'in'));
  // The first nine values, 1 to 1.8, are left out; steps are 0.1 up to 2, 0.5 up to 5, then 1.
  expect(up.slice(9)).toEqual([1.9, 2, 2.5, 3, 3.5, 4, 4.5, 5, 6, 7, 8, 9, 10]);
  const down = [10];
  while (down.at(-1)! > 1) down.push(zoomed(down.at(-1)!, 'out'));
  expect(down.reverse()).toEqual(up);
});

// For size 400 the ends are 200 - 24 = 176 and 800 - 200 - 24 = 576. For 1000 the same sums give
// 476 and 276, so limited has to swap them.
test.each([
  ['a small picture stays whole', 400, [176, 576]],
  ['a large one covers the area', 1000, [276, 476]],
])('%s', (_name, size, ends) => {
  expect([limited(-5000, size, 800), limited(5000, size, 800)]).toEqual(ends);
});

test('a picture keeps its state until another one comes or the window is closed', () => {
  const viewer = effectScope().run(useViewer)!;
  shell.receive('sendImgUrlToImgViewer', ['https://a.example/1.png']);
  viewer.loaded({ width: 752, height: 419 });
  viewer.press({ clientX: 0, clientY: 0 });
  expect(viewer.isDragging.value).toBe(false);

  viewer.enlarge();
  viewer.enlarge();
  viewer.rotate();
  shell.receive('sendImgUrlToImgViewer', ['https://a.example/1.png']);
  // The clock stood still between the two calls of enlarge, so the second was ignored: 1.1, not
  // 1.2.
  expect([viewer.zoom.value, viewer.degrees.value]).toEqual([1.1, 90]);
  vi.advanceTimersByTime(300);
  viewer.enlarge();
  expect(viewer.zoom.value).toBe(1.2);

  // One that would keep the window busy for minutes counts as failed.
  viewer.loaded({ width: 20_000, height: 20_000 });
  expect(viewer.hasFailed.value).toBe(true);
  // The same address is normally ignored, but after a failure it starts a new try.
  shell.receive('sendImgUrlToImgViewer', ['https://a.example/1.png']);
  expect(viewer.hasFailed.value).toBe(false);

  viewer.loaded({ width: 752, height: 419 });
  viewer.enlarge();
  shell.receive('closeRequest');
  expect(shell.sent.at(-1)).toMatchObject({ channel: 'closeImgViewer' });
  expect([viewer.zoom.value, viewer.source.value]).toEqual([1, '']);
});
