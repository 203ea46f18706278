import { afterAll, beforeAll, expect, test } from 'vitest';
import type * as DiscussionPage from '../../../../tests/support/discussion-page';
import { startTestPages, type TestPages } from '../../../../tests/support/pages';
import { bundleViews } from '../../../../tests/support/views';

declare const discussionPage: typeof DiscussionPage;

let pages: TestPages;

beforeAll(async () => {
  pages = await startTestPages();
});
afterAll(() => pages?.close());

test('pasted and typed lines stay lines', async () => {
  const script = await bundleViews('tests/support/discussion-page.ts', 'discussionPage');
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
