/*
 * Runs the bundled directive in a page and calls its mounted hook by hand, without a Vue app. The
 * value carries a script in an attribute and a link styled to fill the window. The test then
 * checks that neither takes effect.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestPages, type TestPages } from '../../../../../tests/support/pages';
import { bundleViews } from '../../../../../tests/support/views';

declare const markup: typeof import('./markup');

let pages: TestPages;
let script: string;
beforeAll(async () => {
  [pages, script] = await Promise.all([
    startTestPages(),
    bundleViews('src/renderer/foundation/ui/directives/markup.ts', 'markup'),
  ]);
});
afterAll(() => pages.close());

test('text with markup runs nothing and covers nothing beside it', async () => {
  const page = await pages.open({ html: '<!doctype html><h1>Own</h1><div id="text"></div>' });
  // Set before the bundle is added, because markup.ts creates its bridge as soon as it loads.
  await page.evaluate(() => Object.assign(window, { shell: {} }));
  await page.addScriptTag({ content: script });
  await page.evaluate(() => {
    const element = document.getElementById('text')!;
    const value = `<b>Course</b><img src="x" onerror="document.title='ran'">
      <a style="position:fixed;inset:0;z-index:9999" href="https://site.example">Log in again</a>`;
    (markup.vMarkup as any).mounted(element, { value });
  });
  // The purifier is imported asynchronously, so the content appears some time after mounted has
  // returned.
  await page.waitForSelector('#text a');
  // The page has no title of its own; 'ran' would mean that onerror was executed.
  expect(await page.title()).toBe('');
  expect(await page.evaluate(() => document.elementFromPoint(20, 40)?.textContent)).toBe('Own');
});
