import { expect, test } from 'vitest';
import type { DisplayInfo, Size } from '@common/geometry';
import type { ToolWindow } from '../desktop-tool';
import type { Frame } from './frame';
import { SizeRules } from './size-rules';

/** A window whose system still reports the size that it had before, whatever it is asked for. */
function slowWindow(bounds: Size, options: { resizable?: boolean }, screen: Size) {
  const limits: ({ least: Size; most: Size } | null)[] = [];
  const asked: Partial<Size>[] = [];
  const frame = {
    state: 'normal',
    bounds: { x: 0, y: 0, ...bounds },
    border: { width: 0, height: 0 },
    move: async (wanted: Partial<Size>) => void asked.push(wanted),
  };
  const tool = { setSizeLimits: async (given: (typeof limits)[0]) => void limits.push(given) };
  const display = { workArea: { x: 0, y: 0, ...screen }, scaleFactor: 1.5 } as DisplayInfo;
  const rules = new SizeRules(
    { title: '', page: '', ...options },
    frame as unknown as Frame,
    tool as unknown as ToolWindow,
    () => display,
  );
  return { rules, limits, asked, display };
}

test('a fixed window is held at the size that was asked for, not at the one before', async () => {
  const { rules, limits, asked } = slowWindow(
    { width: 800, height: 500 },
    { resizable: false },
    { width: 1280, height: 720 },
  );
  const size = { width: 1200, height: 640 };
  await rules.place(size);
  const fixed = { width: 1800, height: 960 };
  // The limits are lifted before the move, then set to the new size in system pixels: 1200 × 1.5 =
  // 1800 and 640 × 1.5 = 960.
  expect(limits).toEqual([null, { least: fixed, most: fixed }]);
  // The second move comes after the rest time, because the frame still reports 800 by 500.
  await expect.poll(() => asked).toEqual([size, size]);
  rules.close();
});

test('the least size of a maximised window never exceeds the screen, nor the next one that it is taken to', async () => {
  const screen = { width: 1093, height: 614 };
  const { rules, limits, asked, display } = slowWindow(screen, {}, screen);
  await rules.change({ least: { width: 1120, height: 630 } });
  // Cut to the work area first, then scaled and rounded down: 1093 × 1.5 = 1639.5 gives 1639.
  expect(limits[0]?.least).toEqual({ width: 1639, height: 921 });
  expect(asked).toEqual([]);
  Object.assign(display.workArea, { width: 1024, height: 576 });
  rules.frameChanged();
  await expect.poll(() => limits[1]?.least).toEqual({ width: 1536, height: 864 });
});
