import { expect, test } from 'vitest';
import { capacityText, FileStates, rowOfListed, sizeText, type ListedFile } from '.';

const { READY, TRANSCODING, UPLOAD_FAILED, TRANSCODING_FAILED } = FileStates;

test.each([
  ['lesson.mp4', 0, 0, READY],
  ['photo.JPG', 0, 1, READY],
  ['slides.pptx', 0, 0, TRANSCODING],
  ['slides.pptx', 0, 1, TRANSCODING],
  ['slides.pptx', 0, 2, READY],
  ['slides.pptx', 0, 3, TRANSCODING_FAILED],
  ['slides.pptx', 0, 7, UPLOAD_FAILED],
  ['slides.pptx', 1, 2, undefined],
])('%s with state %i and deal state %i is shown as %s', (file_name, state, deal_state, shown) => {
  // An address need not end with the name.
  const file = { file_name, state, deal_state, file_url: 'http://files/1?sign=2', id: '5' } as ListedFile;
  expect(rowOfListed(file, true)).toMatchObject({ state: shown, fileKey: '5', materialId: '5' });
});

test('sizes are readable, and what is used never rounds up', () => {
  expect([12.345, 2048, 3 * 1024 ** 2].map(sizeText)).toEqual(['12.35KB', '2.00MB', '3.00GB']);
  expect(capacityText(1535, 20480)).toBe('1.49G / 20G');
});
