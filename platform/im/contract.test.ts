import { expect, test } from 'vitest';
import { needsFileMessage } from './contract';

test.each([
  ['7,000 letters', 'x'.repeat(7000), false],
  ['one letter more', 'x'.repeat(7001), true],
  ['fewer characters with too many bytes', '板'.repeat(4000), true],
])('board data of %s', (_name, record, isFile) => {
  expect(needsFileMessage(record)).toBe(isFile);
});
