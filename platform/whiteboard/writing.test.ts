import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { BoardMember } from '../../tests/support/board-member';
import { drag, openBoardRoom, type BoardRoom } from '../../tests/support/board-room';

declare const board: BoardMember['board'];

let room: BoardRoom;
beforeAll(async () => (room = await openBoardRoom()));
afterAll(() => room.close());

/** Whether something is painted less than 10 pixels from a point. */
const isPainted = (page: Page, x: number, y: number) =>
  page.evaluate(
    async ([left, top]) => {
      await new Promise(requestAnimationFrame);
      const canvas = document.querySelector('[data-board]')!.shadowRoot!.querySelector('canvas')!;
      const { data } = canvas.getContext('2d')!.getImageData(left - 10, top - 10, 20, 20);
      return data.some((value) => value > 100);
    },
    [x, y] as const,
  );

test('a tap draws a dot, which can be moved and erased', async () => {
  const teacher = await room.enter('930', 'lt_0_1');
  const student = await room.enter('930', 'lu_0_2');
  await teacher.mouse.click(300, 200);
  await expect.poll(() => isPainted(student, 300, 200)).toBe(true);

  await teacher.evaluate(() => board.setToolType(10));
  await teacher.mouse.click(300, 200);
  await drag(teacher, [
    [300, 200],
    [500, 100],
  ]);
  await expect.poll(() => isPainted(student, 500, 100)).toBe(true);

  await teacher.evaluate(() => (board.setToolType(2), board.setBrushThin(150)));
  // As far beside it as the eraser reaches from a line: no further.
  await teacher.mouse.click(506, 100);
  expect(await isPainted(teacher, 500, 100)).toBe(true);
  await teacher.mouse.click(503, 100);
  await expect.poll(() => isPainted(student, 500, 100)).toBe(false);
});
