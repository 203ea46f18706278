import { expect, test, vi } from 'vitest';
import type { BoardElement } from '../model/elements';
import { paintElement } from './paint';

test.each([
  ['a student’s photo', 'lu_1_s1', 4000, 1],
  ['one of his that would hang the board', 'lu_1_s1', 20_000, 0],
  ['a teacher’s large one', 'lt_1_t1', 20_000, 1],
])('%s of %s, %i pixels wide, is painted %i times', (_what, owner, width, times) => {
  const drawImage = vi.fn();
  const element = { kind: 'picture', url: 'a.png', owner, box: { x: 0, y: 0, w: 9, h: 9 } };
  const picture = { width, height: width } as HTMLImageElement;
  const context = { drawImage } as unknown as CanvasRenderingContext2D;
  paintElement(context, element as BoardElement, { width: 1, height: 1 }, () => picture);
  expect(drawImage).toHaveBeenCalledTimes(times);
});
