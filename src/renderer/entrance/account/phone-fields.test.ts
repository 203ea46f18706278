/*
 * Checks what remains of copied or half-typed numbers: 8613800000001 loses its 86 because eleven
 * digits follow, while 8613 keeps it.
 */
import { expect, test } from 'vitest';
import { onlyPhoneDigits } from './phone-fields';

test.each([
  ['+86 138-0000-0001', '13800000001'],
  ['8613800000001', '13800000001'],
  ['86-138 0000 0001', '13800000001'],
  ['(+86)13800000001', '13800000001'],
  ['（0086）13800000001', '13800000001'],
  // Still being typed.
  ['0086', ''],
  ['8613', '8613'],
])('%s as a phone number is %s', (copied, digits) => {
  expect(onlyPhoneDigits(copied)).toBe(digits);
});
