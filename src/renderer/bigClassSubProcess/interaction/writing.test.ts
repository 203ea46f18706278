/*
 * Drives the discussion's text box by keys and mouse and checks what it asks of the class. The
 * helper script is bundled once for all tests, and each test opens a page of its own with it.
 * `discussionPage.open(0)` has to run before the box is used; afterwards the test reads the
 * recorded requests or the page's own elements.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type * as DiscussionPage from '../../../../tests/support/discussion-page';
import { startTestPages, type TestPages } from '../../../../tests/support/pages';
import { bundleViews } from '../../../../tests/support/views';

/**
 * Exists in the browser page alone, so it may be used just inside `evaluate` callbacks. Its name
 * must equal the second argument of `bundleViews`.
 */
declare const discussionPage: typeof DiscussionPage;

let pages: TestPages;
let script: string;

beforeAll(async () => {
  script = await bundleViews('tests/support/discussion-page.ts', 'discussionPage');
  pages = await startTestPages();
});
// `pages` is still undefined when the bundling fails, hence the `?.`.
afterAll(() => pages?.close());

test('pasted and typed lines stay lines', async () => {
  // The textarea serves to fill the clipboard by a real copy, with an empty line and leading
  // spaces in the text.
  const page = await pages.open({ html: '<textarea></textarea>', script });
  await page.fill('textarea', 'one\n\n  two');
  await page.press('textarea', 'Control+A');
  await page.press('textarea', 'Control+C');
  await page.evaluate(() => discussionPage.open(0));

  await page.press('[role=textbox]', 'Control+V');
  await page.press('[role=textbox]', 'Control+Enter');
  await page.keyboard.type('three');
  await page.press('[role=textbox]', 'Enter');
  const requests = await page.evaluate(() => discussionPage.requests());
  const content = 'one\n\n  two\nthree';
  expect(requests.at(-1)).toMatchObject({ actionType: 'sendMsg', data: { allContent: [{ content }] } });
});

test('a double click on "send" is no empty message, however fast the first one has gone out', async () => {
  const page = await pages.open({ script });
  await page.evaluate(() => discussionPage.open(0));
  await page.locator('[role=textbox]').pressSequentially('Hello');
  const { x, y } = (await page.locator('.send').boundingBox())!;
  const press = async (clickCount: number) => {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
  };
  // The raw mouse sends exactly these presses, with no waiting between them. The first empties the
  // box and is answered, so the second, counted as 2, meets an empty box and must stay silent. A
  // new single click there does bring the toast.
  await page.mouse.move(x + 5, y + 5);
  await press(1);
  await page.evaluate(() => discussionPage.answer('afterSubmitted', 1));
  await press(2);
  expect(await page.locator('.toast').allTextContents()).toEqual([]);
  await press(1);
  expect(await page.locator('.toast').count()).toBe(1);
});

test('whoever leaves a name behind "@" with the caret no longer chooses a member', async () => {
  const page = await pages.open({ script });
  await page.evaluate(() => discussionPage.open(0));
  await page.evaluate(() => discussionPage.addMember({ user_id: 'lu_2', user_name: 'Li', role: 1 }));
  await page.locator('[role=textbox]').pressSequentially('Hello @L');
  expect(await page.locator('[role=option]').allTextContents()).toEqual(['Li']);
  // With the caret before "@", Enter sends the text as typed instead of taking "Li".
  await page.keyboard.press('Home');
  await page.keyboard.press('Enter');
  const requests = await page.evaluate(() => discussionPage.requests());
  expect(requests.at(-1)).toMatchObject({ actionType: 'sendMsg', data: { pureTextContent: 'Hello @L' } });
});

test('a chosen member takes the place of what was typed of the name, which undoing brings back', async () => {
  const page = await pages.open({ script });
  await page.evaluate(() => discussionPage.open(0));
  await page.evaluate(() => discussionPage.addMember({ user_id: 'lu_2', user_name: 'Li', role: 1 }));
  const box = page.locator('[role=textbox]');
  await box.pressSequentially('Hello @L');
  await page.keyboard.press('Enter');
  expect(await box.textContent()).toBe('Hello @Li ');
  expect(await box.locator('[data-user=lu_2]').count()).toBe(1);
  await page.keyboard.press('Control+Z');
  expect(await box.textContent()).toBe('Hello @L');
});
