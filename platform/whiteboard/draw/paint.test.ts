/*
 * Counts the drawImage calls of paintElement for three pairs of owner and picture: an
 * HTMLImageElement is skipped for lu_1_s1 but painted for lt_1_t1, and another object is painted
 * for lu_1_s1.
 */
import { afterAll, expect, test, vi } from 'vitest';
import type { BoardElement } from '../model/elements';
import { paintElement } from './paint';

class Picture {}
// Makes instances of Picture count as HTMLImageElement, which the first row's plain object does
// not.
vi.stubGlobal('HTMLImageElement', Picture);
afterAll(() => vi.unstubAllGlobals());

test.each([
  ['a student’s copied picture', 'lu_1_s1', {}, 1],
  ['one of his that only a page can decode', 'lu_1_s1', new Picture(), 0],
  ['such a one of a teacher', 'lt_1_t1', new Picture(), 1],
])('%s is painted as is safe', (_what, owner, picture, times) => {
  const drawImage = vi.fn();
  const element = { kind: 'picture', url: 'a.png', owner, box: { x: 0, y: 0, w: 9, h: 9 } };
  const context = { drawImage } as unknown as CanvasRenderingContext2D;
  paintElement(context, element as BoardElement, { width: 1, height: 1 }, () => picture as ImageBitmap);
  expect(drawImage).toHaveBeenCalledTimes(times);
});
