/*
 * Checks how a record of the platform becomes a row of the list: two state numbers give one shown
 * state, page counts give a percentage, and sizes become text.
 */
import { expect, test } from 'vitest';
import { capacityText, FileStates, rowOfListed, sizeText, type ListedFile } from '.';

const { READY, TRANSCODING, UPLOAD_FAILED, TRANSCODING_FAILED } = FileStates;

// The deal state counts only for files that need converting: at 1, photo.JPG is ready while
// slides.pptx is transcoding. With state 1, even deal state 2 shows none.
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

test('a row tells how many pages are done, or why there are none', () => {
  const row = (fields: Partial<ListedFile>) =>
    rowOfListed({ file_name: 'a.pdf', file_url: '', state: 0, ...fields } as ListedFile, true);
  const running = row({ deal_state: 1, page_count: 400, pages_done: 100 });
  // 100 of 400 pages make 25 percent.
  expect(running).toMatchObject({ progress: 25, pageCount: 400, note: '' });
  expect(row({ deal_state: 3, page_count: 0, err_msg_zh: '文件有密码' })).toMatchObject({
    note: '文件有密码',
  });
});

test('sizes are readable, and what is used never rounds up', () => {
  expect([12.345, 2048, 3 * 1024 ** 2].map(sizeText)).toEqual(['12.35KB', '2.00MB', '3.00GB']);
  // 1535 / 1024 is 1.499, which is cut to 1.49; rounding would give 1.50.
  expect(capacityText(1535, 20480)).toBe('1.49G / 20G');
});
