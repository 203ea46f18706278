/*
 * Checks that a cut placed far outside is pulled back over the frame and that zooming keeps its
 * middle.
 */
import { expect, test } from 'vitest';
import { fitted, partOf, smallestScale, zoomed } from './crop';

const FRAME = { width: 480, height: 270 };
const TALL = { width: 1000, height: 2000 };

test('the frame is always full, and what it shows lies inside the picture', () => {
  const least = smallestScale(FRAME, TALL);
  const far = fitted({ x: 500, y: -9000, scale: 0.01 }, FRAME, TALL);
  // The scale rises to 480 / 1000 = 0.48 and y stops at 270 - 2000 * 0.48 = -690; 690 / 0.48 gives
  // 1437.5.
  expect(partOf(far, FRAME)).toEqual({ x: 0, y: 1437.5, width: 1000, height: 562.5 });
  const near = partOf(zoomed(far, 2 * least, FRAME, TALL), FRAME);
  // Twice the scale halves the width to 500. The middle stays at 1437.5 + 562.5 / 2 = 1718.75.
  expect([near.width, near.x, near.y + near.height / 2]).toEqual([500, 250, 1718.75]);
});
