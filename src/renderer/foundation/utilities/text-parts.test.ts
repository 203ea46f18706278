/*
 * Runs example texts through partsOf and compares the text of each part in order, so a wrong cut
 * shows while a wrong kind would not.
 */
import { expect, test } from 'vitest';
import { partsOf } from './text-parts';

// The mark with eight digits stays text because the pattern takes at most six.
test.each([
  ['see https://a.example/b?c=1, ok', true, ['see ', 'https://a.example/b?c=1', ', ok']],
  ['https://a.example/#/s?q=%E4%BD&t=b==，好', true, ['https://a.example/#/s?q=%E4%BD&t=b==', '，好']],
  ['https://a.example?b=1...', true, ['https://a.example?b=1', '...']],
  ['see https://a.example', false, ['see https://a.example']],
  ['a[e-]1f600[-e]b', false, ['a', '😀', 'b']],
  ['[e-]ffffffff[-e]', false, ['[e-]ffffffff[-e]']],
  ['one\n\n\ntwo ❤️ 5', true, ['one\ntwo ', '❤️', ' 5']],
])('parts of %j', (text, hasLinks, parts) => {
  expect(partsOf(text, hasLinks).map((part) => part.text)).toEqual(parts);
});
