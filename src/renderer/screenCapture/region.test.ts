/*
 * Checks the pure geometry of region selection on a display of 1000 by 600: dragging, finding the
 * grip under the pointer, and placing the label and toolbar. The drag cases send the pointer
 * through `pointWithin` first, as the selection code does.
 */
import { expect, test } from 'vitest';
import { beginDrag, gripAt, labelPlace, pointWithin, toolbarPlace, type Grip, type Point } from './region';

const SCREEN = { width: 1000, height: 600 };
const region = { x: 100, y: 200, width: 300, height: 150 };

// Each row gives grip, press point, pointer and expected region. Widening to the left keeps the
// right edge at 400, so a pointer at 60 gives a width of 340.
test.each<[string, Grip, Point, Point, number[]]>([
  ['drawn backwards', 'draw', { x: 50, y: 40 }, { x: 10, y: 20 }, [10, 20, 40, 20]],
  ['drawn out of the display', 'draw', { x: 50, y: 40 }, { x: -30, y: -5 }, [0, 0, 50, 40]],
  ['drawn to the last pixel', 'draw', { x: 900, y: 500 }, { x: 999, y: 599 }, [900, 500, 100, 100]],
  ['moved against an edge', 'move', { x: 150, y: 250 }, { x: 999, y: 0 }, [700, 0, 300, 150]],
  ['widened to the left', 'w', { x: 100, y: 275 }, { x: 60, y: 500 }, [60, 200, 340, 150]],
  ['pulled over its other side', 'e', { x: 400, y: 275 }, { x: 40, y: 0 }, [40, 200, 60, 150]],
  ['heightened from above', 'n', { x: 250, y: 200 }, { x: 0, y: 180 }, [100, 180, 300, 170]],
  ['pulled at a corner', 'sw', { x: 100, y: 350 }, { x: 150, y: 400 }, [150, 200, 250, 200]],
])('a region %s', (_what, grip, from, to, [x, y, width, height]) => {
  const drag = beginDrag(grip, from, SCREEN, region);
  expect(drag(pointWithin(SCREEN, to))).toEqual({ x, y, width, height });
});

// The reach of 10 is exclusive: the upper middle handle is at x 250, so 259 still hits it and 260
// does not.
test.each<[Point, Grip]>([
  [{ x: 100, y: 200 }, 'nw'],
  [{ x: 259, y: 191 }, 'n'],
  [{ x: 260, y: 200 }, 'move'],
  [{ x: 91, y: 230 }, 'move'],
  [{ x: 90, y: 230 }, 'draw'],
])('the pointer at %j means %s', (point, grip) => {
  expect(gripAt(region, point)).toBe(grip);
});

test('size and buttons stay on the display', () => {
  expect([labelPlace(region, SCREEN), toolbarPlace(region, SCREEN)]).toEqual([
    { left: 106, top: 168 },
    { right: 606, bottom: 218 },
  ]);
  // A region filling the display leaves no room outside, so both go inside it, 6 from the edges.
  const whole = { x: 0, y: 0, ...SCREEN };
  expect([labelPlace(whole, SCREEN), toolbarPlace(whole, SCREEN)]).toEqual([
    { left: 6, top: 6 },
    { right: 6, bottom: 6 },
  ]);
});
