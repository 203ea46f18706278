/*
 * Tests drawing, moving, erasing and typing through real mouse and keyboard input in browser pages
 * that share one room. Results are read from painted pixels, often on another member's page so
 * that the change must have travelled there, or from the last record that the writing member
 * holds.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { BoardMember } from '../../tests/support/board-member';
import { drag, openBoardRoom, type BoardRoom } from '../../tests/support/board-room';

/**
 * Both exist only inside the browser page. The declarations give types to the functions passed to
 * `evaluate`, which run there and can't use this file's variables unless they are passed as
 * arguments.
 */
declare const member: BoardMember;
declare const board: BoardMember['board'];

let room: BoardRoom;
beforeAll(async () => (room = await openBoardRoom()));
afterAll(() => room.close());

/** Whether something is painted less than 10 pixels from a point. */
const isPainted = (page: Page, x: number, y: number) =>
  page.evaluate(
    async ([left, top]) => {
      // Waits for the next frame, so that drawing already scheduled for it can reach the canvas
      // before the pixels are read.
      await new Promise(requestAnimationFrame);
      const canvas = document.querySelector('[data-board]')!.shadowRoot!.querySelector('canvas')!;
      const { data } = canvas.getContext('2d')!.getImageData(left - 10, top - 10, 20, 20);
      // The data hold four values per pixel, alpha among them. An empty canvas is all zeros, so
      // even an opaque black dot counts through its alpha.
      return data.some((value) => value > 100);
    },
    [x, y] as const,
  );

test.each([
  ['a tap', '930', 300],
  ['a tap of a hand that is not quite still', '934', 302],
])('%s draws a dot, which can be moved and erased', async (_what, classId, end) => {
  const teacher = await room.enter(classId, 'lt_0_1');
  const student = await room.enter(classId, 'lu_0_2');
  await drag(teacher, [
    [300, 200],
    [end, 200],
  ]);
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
  // The click was 6 pixels beside the dot and must leave it; the next, at 3 pixels, must erase it.
  expect(await isPainted(teacher, 500, 100)).toBe(true);
  await teacher.mouse.click(503, 100);
  await expect.poll(() => isPainted(student, 500, 100)).toBe(false);
});

/**
 * Pads each numbered line to exactly `length` characters: `lines(4, 10)` begins with "0 letters ".
 */
const lines = (count: number, length: number) =>
  Array.from({ length: count }, (_, index) => `${index} `.padEnd(length, 'letters ')).join('\n');

test.each([
  ['lines at its lower edge', [100, 395], lines(4, 10), 320],
  ['a long line at its right edge', [840, 200], '写到边上要自动换行的一段很长的文字', 320],
  ['more than it has room for', [500, 300], lines(20, 70), 640],
] as const)(
  'what is typed on an enlarged board stands where all see it: %s',
  async (_what, at, text, size) => {
    const page = await room.enter('931', 'lt_0_1');
    await page.evaluate((wanted) => {
      // At 200 percent half of each side is visible, which is 2500 to 7500 in the coordinates
      // checked below.
      board.setBoardScale(200);
      board.setToolType(11);
      board.setTextSize(wanted);
    }, size);
    await page.mouse.click(at[0], at[1]);
    await page.keyboard.insertText(text);
    // A browser scrolls a box to keep the caret in view. Any such shift would move the typed text
    // away from where it is stored.
    const scrolled = await page.evaluate(() => {
      const { scrollTop, scrollLeft } = document.querySelector('[data-board]')!;
      return [scrollTop, scrollLeft];
    });
    expect(scrolled).toEqual([0, 0]);
    await page.keyboard.press('Escape');

    const { action, box } = await page.evaluate(() => ({
      action: JSON.parse(member.records.at(-1)!).value.actions[0],
      box: (board.getState() as any).boards[0].elements.at(-1).box,
    }));
    // Wrapping may add line breaks, so the texts are compared without white space.
    expect(action.text.replaceAll(/\s/g, '')).toBe(text.replaceAll(/\s/g, ''));
    // Its middle is shown; half a pixel may be rounded.
    for (const [from, side] of [
      [box.x, box.w],
      [box.y, box.h],
    ]) {
      expect(from).toBeGreaterThanOrEqual(2500);
      expect(from + side).toBeLessThanOrEqual(7500 + 12);
    }
  },
);

test('a table keeps its columns', async () => {
  const page = await room.enter('932', 'lt_0_1');
  await page.evaluate(() => board.setToolType(11));
  await page.mouse.click(100, 100);
  // The first cells differ in width, so padding them to equal numbers of characters wouldn't align
  // the second column.
  await page.keyboard.insertText('iii\t1\nmm\t2\ni\t3');
  await page.keyboard.press('Escape');
  const columns = await page.evaluate(() => {
    const { text } = JSON.parse(member.records.at(-1)!).value.actions[0];
    const context = document.createElement('canvas').getContext('2d')!;
    const blank = context.measureText(' ').width;
    // Cutting off the one-digit last cell leaves all that stands before the second column. Its
    // width, counted in blanks, is where that column starts.
    return text.split('\n').map((line: string) => context.measureText(line.slice(0, -1)).width / blank);
  });
  // Blanks can't fill a tab exactly.
  for (const column of columns) expect(Math.abs(column - columns[0])).toBeLessThanOrEqual(1.1);
});
