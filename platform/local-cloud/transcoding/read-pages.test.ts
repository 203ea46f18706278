import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { samplePath } from '../samples';
import { readPages } from './read-pages';

const read = async (suffix: string, sample: string) =>
  readPages(`课件.${suffix}`, suffix, new Uint8Array(await readFile(samplePath(sample))));

test.each([
  ['pptx', 'slides.pptx', 5, 1280, '画线段图'],
  ['docx', 'outline.docx', 1, 1588, '期末复习提纲'],
  ['pdf', 'handout.pdf', 3, 1280, '<use href='],
  ['old format', 'board.jpg', 1, 1280, '课件.'],
  ['pdf', 'music.mp3', 1, 1280, '课件.pdf'],
])('pages of a %s file from %s', async (suffix, sample, count, width, content) => {
  const result = await read(suffix, sample);
  expect([result.pages.length, result.width]).toEqual([count, width]);
  expect(result.pages.join('')).toContain(content);
});
