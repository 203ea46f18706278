/*
 * Checks the small text helpers with one or two values each, including input too short to be
 * masked or cut.
 */
import { expect, test } from 'vitest';
import {
  defaultUserName,
  formatDiscount,
  getFileExtension,
  maskPhone,
  splitDiscount,
  toBackground,
} from './text';

test('texts for people', () => {
  expect(getFileExtension('lesson.mp4.part')).toBe('mp4');
  expect(getFileExtension('Slide.PPTX')).toBe('pptx');
  expect(maskPhone('Call 13800000001')).toBe('Call 138****0001');
  // Masking needs eleven digits in a row; seven leave the text as it was.
  expect(maskPhone('1380000')).toBe('1380000');
  expect(defaultUserName('123456789')).toBe('用户6789');
  expect(defaultUserName('12')).toBe('用户12');
});

test('discounts in both languages', () => {
  expect(formatDiscount(85, 'zh')).toBe('8.5');
  // 100 - 85 gives 15, while Chinese splits 85 into 8 and 5.
  expect(formatDiscount(85, 'en')).toBe('15%');
  expect(splitDiscount('8.5')).toEqual(['8', '.5']);
  expect(splitDiscount('15%')).toEqual(['15', '%']);
});

test('an address can not break out of the style it stands in', () => {
  // JSON.stringify puts a backslash before the inner quote, so the CSS string ends at the last
  // quote.
  expect(toBackground('http://a/b.png")')).toBe(String.raw`center / cover url("http://a/b.png\")")`);
  expect(toBackground('rgba(1, 2, 3, 1)')).toBe('rgba(1, 2, 3, 1)');
});
