/*
 * Pins down how chat content is escaped, flattened to one text and parsed, above all when a stored
 * list is malformed.
 */
import { expect, test } from 'vitest';
import { contentOf, escapeText, flatText, itemsOf, unescapeText, type ContentItem } from './content';

const text = (content: string): ContentItem => ({ type: 100, content, name: '' });
const picture = (content: string): ContentItem => ({ type: 101, content, name: 'a.png' });

test('text survives the way, also when it is escaped twice', () => {
  const typed = '1 < 2 && "a" > b';
  expect(unescapeText(escapeText(escapeText(typed)))).toBe(typed);
});

test('one text tells of pictures and keeps mentions in their line', () => {
  expect(flatText([text('Look:'), picture('https://x/1.png'), text('@Li')])).toBe('Look:\n[图片]\n@Li');
  expect(flatText([text('@Li see'), picture('https://x/1.png')])).toBe('@Li see[图片]');
});

test.each([
  ['a list', JSON.stringify([text('a'), picture('https://x/1.png')]), 2],
  ['numbers in brackets', '[1, 2]', 1],
  ['a picture that would run code', JSON.stringify([picture('javascript:alert(1)')]), 1],
  ['a list without texts', JSON.stringify([{ type: 100 }]), 1],
  ['half a list', '[{"type":100', 1],
])('%s', (_what, content, count) => {
  const items = itemsOf(content);
  expect(items).toHaveLength(count);
  // A count of 1 here means the list was refused, so the whole input must come back as one text.
  if (count === 1) expect(items).toEqual([text(content)]);
});

// "null" is a non-empty string but doesn't start with "[", so it is dropped before `JSON.parse`.
test('a broken list of content falls back to the text beside it', () => {
  expect(contentOf({ content: 'Hello', data: { allContent: 'null' } })).toEqual([text('Hello')]);
});
