import { readFile } from 'node:fs/promises';
import { strFromU8, strToU8, zipSync } from 'fflate';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { samplePath } from '../samples';
import { unpack } from './package';
import { readPages } from './read-pages';
import { spreadClicks } from './spread-clicks';

const sample = async (name: string) => new Uint8Array(await readFile(samplePath(name)));

test.each([
  ['pptx', 'slides.pptx', 5, '画线段图'],
  ['docx', 'outline.docx', 1, '期末复习提纲'],
])('pages of a %s file are drawn without any program', async (suffix, name, count, content) => {
  const { pages } = await readPages({ suffix, bytes: await sample(name) });
  expect(pages).toHaveLength(count);
  expect(pages.join('')).toContain(content);
});

test.each([
  ['ppt', 'board.jpg'],
  ['pdf', 'music.mp3'],
  ['pptx', 'outline.docx'],
  ['docx', 'slides.pptx'],
  ['docx', 'handout.pdf'],
])('a %s file that is really %s is not converted', async (suffix, name) => {
  await expect(readPages({ suffix, bytes: await sample(name) })).rejects.toThrow();
});

/** A page with one line in a font that the file only names. */
function pdfWith(font: string, text: string): Uint8Array {
  const content = `BT /F 60 Tf 20 40 Td ${text} Tj ET`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    font,
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>/DW 1000>>',
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj\n`).join('');
  return strToU8(`%PDF-1.4\n${body}trailer<</Root 1 0 R>>`);
}

/** How much of the picture is dark; empty boxes in place of letters are next to nothing. */
async function inkOf(picture: Uint8Array): Promise<number> {
  const image = await loadImage(Buffer.from(picture));
  const context = createCanvas(image.width, image.height).getContext('2d');
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, image.width, image.height);
  const dark = data.filter((value, index) => index % 4 === 0 && value < 128).length;
  return (100 * dark) / (data.length / 4);
}

test.each([
  ['Helvetica', '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>', '(MMMMMM)'],
  ['a font of office programs', '<</Type/Font/Subtype/TrueType/BaseFont/Calibri>>', '(MMMMMM)'],
  [
    'a Chinese one',
    '<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[6 0 R]>>',
    '<77D777D777D777D777D7>',
  ],
])('texts of a pdf show in %s that is not in the file', async (_name, font, text) => {
  const { pages } = await readPages({ suffix: 'pdf', bytes: pdfWith(font, text) });
  expect(await inkOf(pages[0] as Uint8Array)).toBeGreaterThan(6);
});

const TABLE = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="90"/></p:nvGraphicFramePr>
<p:xfrm><a:off x="0" y="0"/><a:ext cx="6000000" cy="900000"/></p:xfrm><a:tbl><a:tblGrid><a:gridCol w="1"/><a:gridCol w="2"/></a:tblGrid>
<a:tr h="400000"><a:tc><a:p><a:r><a:t>题型</a:t></a:r></a:p></a:tc><a:tc><a:p><a:r><a:t>人数</a:t></a:r></a:p></a:tc></a:tr></a:tbl></p:graphicFrame>`;
const CHART_FRAME = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="91"/></p:nvGraphicFramePr>
<p:xfrm><a:off x="0" y="2000000"/><a:ext cx="6000000" cy="3000000"/></p:xfrm><c:chart r:id="chart"/></p:graphicFrame>`;
const points = (...values: (string | number)[]) =>
  values.map((value, index) => `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`).join('');
const CHART = `<c:chartSpace><c:barChart><c:ser><c:tx><c:v>平均分</c:v></c:tx><c:cat>${points('一班', '二班')}</c:cat><c:val>${points(78.5, 91)}</c:val></c:ser></c:barChart></c:chartSpace>`;

test('tables and charts of slides can be read', async () => {
  const files = await unpack(await sample('slides.pptx'));
  const change = (path: string, end: string, more: string) =>
    (files[path] = strToU8(strFromU8(files[path]!).replace(end, more + end)));
  change('ppt/slides/slide1.xml', '</p:spTree>', TABLE + CHART_FRAME);
  change(
    'ppt/slides/_rels/slide1.xml.rels',
    '</Relationships>',
    '<Relationship Id="chart" Target="../charts/chart1.xml"/>',
  );
  files['ppt/charts/chart1.xml'] = strToU8(CHART);
  const [first] = (await readPages({ suffix: 'pptx', bytes: zipSync(files) })).pages;
  for (const text of ['题型', '人数', '平均分', '一班', '78.5', '91'])
    expect(first).toContain(`>${text}</text>`);
});

test('each click of a slide show becomes a slide, with what is to be seen then', async () => {
  const { bytes, clicks } = await spreadClicks(await sample('slides.pptx'));
  expect(clicks).toEqual([0, 0, 0, 3, 0]);
  const files = await unpack(bytes);
  const shown = ['slide4', 'step1', 'step2', 'step3'].map((name) =>
    ['x = 300', 'x = 2', '小时后相遇'].filter((text) =>
      strFromU8(files[`ppt/slides/${name}.xml`]!).includes(text),
    ),
  );
  expect(shown.map(({ length }) => length)).toEqual([0, 1, 2, 3]);
});
