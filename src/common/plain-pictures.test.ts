import { expect, test } from 'vitest';
import { hasOnlyPlainPictures, isPlainPicture } from './plain-pictures';

test.each([
  ['https://a.example/b.png', true],
  ['http://a.example/b.JFIF?width=1&height=2', true],
  ['https://a.example/b.svg', false],
  ['https://a.example/b.svg?c=.png', false],
  ['https://a.example/b.svg#.png', false],
  ['https://a.example/b%2Esvg', false],
  ['https://a.example/b', false],
  ['data:image/svg+xml,<svg/>.png', false],
  ['data:image/png;base64,AA==', false],
  ['b.png', false],
  [{ toString: 1 }, false],
])('students may send %j: %s', (address, expected) => expect(isPlainPicture(address)).toBe(expected));

test.each([
  ['a text', 'Hello', true],
  ['nothing', undefined, true],
  ['a photo of a class', [{ type: 101, content: 'http://a/b.png' }], true],
  ['a drawing behind a text', '[{"type":100,"content":"Hi"},{"type":101,"content":"http://a/b.svg"}]', false],
  [
    'a drawing of a live beside a photo',
    [{ type: 101, content: 'http://a/b.png', DownUrl: 'http://a/b.svg' }],
    false,
  ],
  ['a drawing on the board', [{ action: 5, url: 'data:image/svg+xml,<svg/>' }], false],
])('%s', (_what, content, expected) => expect(hasOnlyPlainPictures(content)).toBe(expected));
