/*
 * Drives a virtual list in a real browser page and checks where its rows stand after they are
 * added, resized or hidden. The callbacks given to `evaluate` run inside that page, so they can
 * use the global `listPage` but nothing from the scope of this module, and only plain values come
 * back. All tests share one page and run in order: a test that doesn't call `open` itself starts
 * with the rows and the scroll position its predecessor left.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type * as ListPage from '../../../../../tests/support/list-page';
import { startTestPages, type TestPages } from '../../../../../tests/support/pages';
import { bundleViews } from '../../../../../tests/support/views';

/**
 * Only a type on this side: the value is a global of the browser page, so it can be used in
 * `evaluate` callbacks alone.
 */
declare const listPage: typeof ListPage;

let pages: TestPages;
let page: Page;

beforeAll(async () => {
  const script = await bundleViews('tests/support/list-page.ts', 'listPage');
  pages = await startTestPages();
  page = await pages.open({ script });
  await page.evaluate(() => listPage.open(10_000));
});
// `pages` is still unset here if the set-up failed before the pages were started.
afterAll(() => pages?.close());

test('the end stays in view while rows come and grow, and few rows stand in the page', async () => {
  const rests = await page.evaluate(async () => {
    const { addRows, frame, grow, restBelow } = listPage;
    const seen = [restBelow()];
    await addRows(30);
    seen.push(restBelow());
    // 10,000 rows and the 30 added ones make this the number of the last row.
    grow(10_030);
    await frame();
    return [...seen, restBelow()];
  });
  expect(rests).toEqual([0, 0, 0]);
  expect(await page.evaluate(() => listPage.rowsInPage())).toBeLessThan(40);
});

test('whoever reads further up keeps the row in its place', async () => {
  const places = await page.evaluate(async () => {
    const { addBefore, addRows, chatList, frame, placeOf } = listPage;
    await chatList().scrollToRow(5000);
    await addRows(1);
    await frame();
    // `scrollToRow` without an edge puts the row at the upper one, hence the expected place 0.
    const seen = [placeOf(5000)];
    await addBefore(50);
    await frame();
    seen.push(placeOf(5000));

    await chatList().scrollToStart();
    // The 50 rows put before row 1 are numbered 0 down to -49, so this is now the first one. Only
    // the difference of its two places is checked at the end.
    const first = placeOf(-49);
    await addBefore(50);
    await frame();
    return [...seen, placeOf(-49)! - first!];
  });
  expect(places).toEqual([0, 0, 0]);
});

test('a far row is found and can stand at either edge', async () => {
  const places = await page.evaluate(async () => {
    const { chatList, placeOf, restBelow } = listPage;
    // The methods are taken off their object, so they have to work without `this`.
    const { scrollToEnd, scrollToRow } = chatList();
    await scrollToRow(9000, 'end');
    const next = placeOf(9001);
    await scrollToEnd();
    // No row has the number 70,000, and the answer `false` tells so. Row 9001 begins at 600
    // because row 9000 ends at the lower edge of a list that is 600 px high.
    return [next, restBelow(), await scrollToRow(70_000)];
  });
  expect(places).toEqual([600, 0, false]);
});

test('a list at its end stays there while its height changes', async () => {
  const rest = await page.evaluate(async () => {
    const { chatList, frame, restBelow } = listPage;
    await chatList().scrollToEnd();
    await frame();
    const { style } = chatList().element!;
    style.height = '900px';
    await frame();
    style.height = '600px';
    await frame();
    await frame();
    return restBelow();
  });
  expect(rest).toBe(0);
});

test('a hidden list that is sent to its end stands there when it is shown', async () => {
  const rest = await page.evaluate(async () => {
    const { addRows, chatList, frame, restBelow } = listPage;
    // Starts far from the end, so that the end can't be reached merely by staying in place.
    await chatList().scrollToRow(5000);
    const { style } = chatList().element!;
    style.display = 'none';
    // An element with `display: none` has no box that could scroll, so the request has to outlast
    // the hidden time, along with the rows added meanwhile.
    await chatList().scrollToEnd('smooth');
    await addRows(3);
    await frame();
    style.display = '';
    await frame();
    return restBelow();
  });
  expect(rest).toBe(0);
});

test('a short list that was read from its start stays at its end once all of it was seen', async () => {
  const rest = await page.evaluate(async () => {
    const { chatList, frame, open, restBelow } = listPage;
    await open(12);
    await frame();
    await chatList().scrollToStart();
    await frame();
    const { style } = chatList().element;
    // At 2000 px all twelve rows fit, which counts as having reached the end; back at 600 px the
    // list must show its end although it was last sent to its start.
    for (const height of ['2000px', '600px']) {
      style.height = height;
      await frame();
      await frame();
    }
    return restBelow();
  });
  expect(rest).toBe(0);
});

test('Tab passes the list in one step; the arrows lead from the last row upwards', async () => {
  await page.evaluate(async () => {
    await listPage.open(12);
    await listPage.frame();
    // The first Tab has to set out from a page where nothing has the focus.
    (document.activeElement as HTMLElement).blur();
  });
  const focused = () =>
    page.evaluate(() => {
      const { dataset, className, textContent } = document.activeElement as HTMLElement;
      // A row is named by its `data-row`, the list by its class, and the button by its text. `||`
      // is needed because a missing class is an empty string, not undefined.
      return dataset.row ?? (className || textContent);
    });
  const seen = [];
  // Tab reaches the list itself, ArrowUp enters at row 12, then come 11 and 12 again. The next Tab
  // leaves for the button instead of another row, and Shift+Tab returns to the list, not to the
  // row left before.
  for (const key of ['Tab', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'Tab', 'Shift+Tab', 'ArrowUp']) {
    await page.keyboard.press(key);
    seen.push(await focused());
  }
  expect(seen).toEqual(['ui-virtual-list', '12', '11', '12', 'Send', 'ui-virtual-list', '12']);
});
