/*
 * Runs storePages in the test's own thread on small PDFs written by hand, with chosen page objects
 * left out. The outcome shows in the problem that is returned or thrown and in the picture files
 * in the folder: a page that was drawn is a jpg here, one that could not be drawn an svg.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strToU8 } from 'fflate';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { storePages } from './store-pages';

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'pages-'))));
afterEach(() => rm(folder, { recursive: true }));

/** Six pages, two in each node of the tree; the objects of the broken ones are missing. */
function pdfWithout(broken: number[], rootType = '/Type/Pages'): Uint8Array {
  // Node 3 holds objects 11 and 12, node 4 holds 13 and 14, node 5 holds 15 and 16: the page
  // number plus ten. A page that is left out is still referred to and counted.
  const node = (id: number) =>
    `${id} 0 obj<</Type/Pages/Parent 2 0 R/Kids[${id * 2 + 5} 0 R ${id * 2 + 6} 0 R]/Count 2>>endobj`;
  const pages = [1, 2, 3, 4, 5, 6]
    .filter((page) => !broken.includes(page))
    .map((page) => `${page + 10} 0 obj<</Type/Page/MediaBox[0 0 400 100]>>endobj`);
  const root = `2 0 obj<<${rootType}/Kids[3 0 R 4 0 R 5 0 R]/Count 6>>endobj`;
  const objects = ['1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj', root, node(3), node(4), node(5), ...pages];
  return strToU8(`%PDF-1.4\n${objects.join('\n')}\ntrailer<</Root 1 0 R>>`);
}

const drawn = async () => (await readdir(folder)).filter((file) => /^\d\.(jpg|svg)$/.test(file)).join(' ');

test.each([
  ['a page in the middle', pdfWithout([4]), 'brokenPages', '1.jpg 2.jpg 3.jpg 4.svg 5.jpg 6.jpg'],
  ['the last pages', pdfWithout([5, 6]), 'brokenPages', '1.jpg 2.jpg 3.jpg 4.jpg 5.svg 6.svg'],
  ['pages that nobody has counted', pdfWithout([5, 6], ''), 'missingPages', '1.jpg 2.jpg 3.jpg 4.jpg 5.svg'],
])('a pdf shows its other pages when it lacks %s', async (_what, bytes, problem, files) => {
  expect(await storePages({ bytes, folder }, () => {})).toMatchObject({ problem });
  expect(await drawn()).toBe(files);
});

test('a document that goes on still knows of the broken pages that are behind it', async () => {
  const orders = new Int32Array(3000);
  const pause = () => void (orders[0] = 1);
  const document = { bytes: pdfWithout([2]), folder, orders };
  expect(await storePages(document, ({ pagesDone }) => pagesDone === 3 && pause())).toMatchObject({
    pagesDone: 3,
  });
  // Zero lifts the pause. The second run has only pages 4 to 6 to draw, which are intact; it knows
  // of page 2 from the `broken` file that the first run left.
  orders[0] = 0;
  const rest = { ...document, bytes: pdfWithout([2]) };
  expect(await storePages(rest, () => {})).toMatchObject({ pagesDone: 6, problem: 'brokenPages' });
});

test('pages that stopped their readers were too complex, not damaged', async () => {
  const without = (...hopeless: string[]) =>
    storePages({ bytes: pdfWithout([]), folder, hopeless }, () => {});
  expect(await without('2')).toMatchObject({ pagesDone: 6, problem: 'complexPages' });
  expect(await drawn()).toBe('1.jpg 2.svg 3.jpg 4.jpg 5.jpg 6.jpg');

  // Pictures that are there would be skipped; without them each page goes through drawOrSay again.
  // storePages makes the folder anew, which afterEach needs.
  await rm(folder, { recursive: true });
  await expect(without('1', '2', '3', '4', '5', '6')).rejects.toMatchObject({ problem: 'tooComplex' });
});

test('a pdf without a single page that can be shown is refused', async () => {
  const told: unknown[] = [];
  const document = { bytes: pdfWithout([1, 2, 3, 4, 5, 6]), folder };
  await expect(storePages(document, (progress) => told.push(progress))).rejects.toMatchObject({
    problem: 'damaged',
  });
  // Progress is held back until a page proves readable, so nobody hears of placeholders alone.
  expect(told).toEqual([]);
});
