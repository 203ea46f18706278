/*
 * Tests `DraftField` in a real browser page, since carets, input methods and undo are the
 * browser's own work. The module is bundled once and loaded into each page as the global `chat`;
 * the tests type and click from outside and call the field through `page.evaluate`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { bundleForPage, startTestPages, type TestPages } from '../../../../tests/support/pages';
import type * as Chat from './draft-field';

/**
 * These exist only inside the page. Callbacks of `evaluate` run there and can't see the test's
 * variables, so the field and its `fill` are kept as globals between calls.
 */
declare const chat: typeof Chat;
declare const field: Chat.DraftField;
declare const fill: ReturnType<Chat.DraftField['reserve']>;

let pages: TestPages;
let script: string;

beforeAll(async () => {
  script = await bundleForPage('src/renderer/foundation/chat/draft-field.ts', 'chat');
  pages = await startTestPages();
});
// `pages` is still unset if the bundling failed.
afterAll(() => pages?.close());

test('what comes into the draft by itself disturbs neither the input method nor another field', async () => {
  const page = await pages.open({
    script,
    html: '<div contenteditable="plaintext-only" style="white-space: pre-wrap"></div><input>',
  });
  // Typed keys don't open a composition; the browser's debugging protocol can, and leaves the text
  // unfinished until `insertText` commits it.
  const inputMethod = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    inputMethod.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await page.evaluate(() => {
    Object.assign(globalThis, { field: new chat.DraftField(document.querySelector('div')!) });
  });

  await page.click('div');
  await page.evaluate(() => void Object.assign(globalThis, { fill: field.reserve() }));
  await page.keyboard.type('after ');
  await compose('ni');
  // The field isn't empty, so the refused text goes to the very front with a line end. `fill` then
  // puts its text where the mark stood, before "after ", and both happen while "ni" is still being
  // composed.
  await page.evaluate(() => field.giveBack([{ kind: 'text', text: 'refused' }]));
  await page.evaluate(() => fill([{ kind: 'text', text: 'copied, ' }]));
  await compose('nihao');
  await inputMethod.send('Input.insertText', { text: '你好' });
  expect(await page.textContent('div')).toBe('refused\ncopied, after 你好');

  await page.fill('div', '');
  await page.click('input');
  // The field is empty and the focus is elsewhere, so the parts are put in without moving the
  // caret; "title" must still land in the input.
  await page.evaluate(() => field.giveBack([{ kind: 'text', text: 'refused' }]));
  await page.keyboard.type('title');
  expect([await page.textContent('div'), await page.inputValue('input')]).toEqual(['refused', 'title']);
});

test('undoing takes back what was inserted, and leaves the words around it whole', async () => {
  const page = await pages.open({
    script,
    html: '<div contenteditable="plaintext-only" style="white-space: pre-wrap"></div>',
  });
  await page.click('div');
  await page.keyboard.type('before after');
  // Five steps back put the caret between "before " and "after".
  for (let letter = 0; letter < 'after'.length; letter += 1) await page.keyboard.press('ArrowLeft');
  const read = () =>
    page.evaluate(() => {
      // The draft lives in the element alone, so a new `DraftField` reads the same one.
      const field = new chat.DraftField(document.querySelector('div')!);
      return field.read().map((part) => (part.kind === 'text' ? part.text : part.kind));
    });
  const insert = () =>
    page.evaluate(() => {
      const field = new chat.DraftField(document.querySelector('div')!);
      field.insert({ kind: 'picture', address: 'data:,', name: '' }, { kind: 'text', text: '😀' });
    });
  await insert();
  // `read` joins neighbouring texts, so the emoji and "after" come back as one part.
  expect(await read()).toEqual(['before ', 'picture', '😀after']);
  await page.keyboard.press('Control+Z');
  expect(await read()).toEqual(['before after']);

  // The browser leaves a line end in an emptied field.
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Delete');
  // A line end left behind would show up in the texts that are read next.
  await insert();
  expect(await read()).toEqual(['picture', '😀']);
});
