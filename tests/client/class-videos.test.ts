/*
 * Checks that a video dragged onto the board lies on the same part of it for teacher and student.
 * The teacher starts the class, waits for the picture and drags the tile; the places are then
 * compared as percentages, first with the running student and then with a new client for the same
 * student.
 */
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { openClassroom, passWelcome } from '../support/classroom';

const PATIENCE_MS = 60_000;
const TEACHER = '[class*="video-drag-lt_"]';

/** Left, top, width and height of the teacher's video as percentages of the board; nothing in the strip. */
const placeOnBoard = (page: Page): Promise<number[] | undefined> =>
  page.evaluate((selector) => {
    const tile = document.querySelector(selector)?.getBoundingClientRect();
    const board = document.querySelector('[data-board="frame"]')?.getBoundingClientRect();
    // A tile that ends above the board is still in the strip and has no place on it.
    if (!tile || !board || tile.bottom <= board.top) return undefined;
    const { left, top, width, height } = tile;
    // With a board from 100 and 1000 wide, a tile at 350 begins at 25 per cent. Rounding hides
    // differences of fractions of a pixel.
    const parts = [(left - board.left) / board.width, (top - board.top) / board.height];
    return [...parts, width / board.width, height / board.height].map((part) => Math.round(100 * part));
  }, TEACHER);

test('a video on the board covers the same part of it for everybody, also for who comes later', async () => {
  const classroom = await openClassroom('--members=teacher,student', '--test-screen');
  try {
    const teacher = await classroom.page('teacher', 'bigClass');
    const student = await classroom.page('student', 'bigClass');
    // Another window size makes sure that shares of the board are compared and not pixels.
    await student.setViewportSize({ width: 1440, height: 900 });
    teacher.setDefaultTimeout(PATIENCE_MS);
    await passWelcome(teacher);
    await teacher.getByRole('button', { name: '上课' }).dispatchEvent('click');
    // It begins before its time.
    await teacher.getByRole('button', { name: '确定' }).dispatchEvent('click');
    await teacher.getByRole('button', { name: '下课' }).waitFor();
    await teacher.locator(`${TEACHER} .placeholder`).waitFor({ state: 'detached' });

    const tile = (await teacher.locator(TEACHER).boundingBox())!;
    await teacher.mouse.move(tile.x + tile.width / 2, tile.y + tile.height / 2);
    await teacher.mouse.down();
    await teacher.mouse.move(400, 600, { steps: 4 });
    await teacher.mouse.up();
    const isSameFor = (page: Page) =>
      vi.waitFor(async () => {
        // The teacher's place is read anew at each try, as it may still be changing. It must be
        // defined, or two tiles still in the strip would count as equal.
        const place = await placeOnBoard(teacher);
        expect(place).toBeDefined();
        expect(await placeOnBoard(page)).toEqual(place);
      }, PATIENCE_MS);
    await isSameFor(student);

    await classroom.kill('student');
    const again = await openClassroom('--members=student', `--platform=${classroom.platform}`);
    await isSameFor(await again.page('student', 'bigClass'));
    await again.end();
  } finally {
    await classroom.end();
  }
}, 600_000);
