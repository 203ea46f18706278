/*
 * Runs whole documents through the reader and looks at the pages that come out. Without an office
 * program the pages of slides and texts are markup, which is searched for words; PDF files and
 * converted documents give pictures, which are judged by their share of dark pixels. Test
 * documents are samples, samples with markup patched into their unpacked files, or small files
 * built from strings. Tests that need LibreOffice are skipped where it isn't found.
 */
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pathToFileURL } from 'node:url';
import { strFromU8, strToU8, zipSync } from 'fflate';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { samplePath } from '../samples';
import type { PageFile } from './drawing';
import { awaitPage, beginOrders } from './orders';
import { convertOffice, findOffice, officeSetUp } from './office';
import { unpack, type Files } from './package';
import { readPages } from './read-pages';
import { spreadClicks } from './spread-clicks';

// Awaited before the program is looked for, as the skipped tests below are chosen while this
// module loads.
await officeSetUp();
const office = findOffice();

const sample = async (name: string) => new Uint8Array(await readFile(samplePath(name)));

async function read(bytes: Uint8Array, program = '') {
  const files: PageFile[] = [];
  // Draws each page as soon as it is offered, so the files are listed in the order of drawing, not
  // of the document.
  const outline = await readPages({ bytes, office: program }, async (name, draw) => {
    const { picture } = await draw();
    files.push({ name, picture });
  });
  return {
    ...outline,
    pageCount: outline.steps.length,
    files,
    text: files.map(({ picture }) => picture).join(''),
  };
}

test.each([
  ['slides.pptx', 5, '画线段图'],
  ['outline.docx', 1, '期末复习提纲'],
])('the texts of %s can be read without any program', async (name, pageCount, content) => {
  const { text, ...outline } = await read(await sample(name));
  expect(outline).toMatchObject({ pageCount, problem: 'simplified' });
  expect(text).toContain(content);
});

/**
 * The signature of a compound file and the name of one stream in UTF-16, in which such files store
 * names; the name alone tells an encrypted file from an old presentation.
 */
const compoundFile = (stream: string) =>
  Buffer.concat([Buffer.from('d0cf11e0a1b11ae1', 'hex'), Buffer.from(stream, 'utf16le')]);

test.each([
  ['a picture', () => sample('board.jpg'), 'damaged'],
  ['nothing', () => new Uint8Array(), 'empty'],
  ['half a presentation', async () => (await sample('slides.pptx')).slice(0, 40_000), 'damaged'],
  ['half a pdf', () => strToU8('%PDF-1.7 '), 'damaged'],
  ['a file with a password', () => compoundFile('EncryptedPackage'), 'password'],
  ['an old presentation, whatever it is called', () => compoundFile('PowerPoint Document'), 'oldFormat'],
])('%s is refused with its reason', async (_name, content, problem) => {
  await expect(read(await content())).rejects.toMatchObject({ problem });
});

/** A page with one line in a font that the file only names. */
function pdfWith(font: string, text: string): Uint8Array {
  const content = `BT /F 60 Tf 20 40 Td ${text} Tj ET`;
  // Objects are numbered by their place, from 1, and refer to each other by these numbers: 4 is
  // the content, 5 the font, 6 the descendant that only the Chinese font names. Reordering them
  // breaks the references.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    font,
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>/DW 1000>>',
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj\n`).join('');
  // There is no table of offsets, so the reader has to find the objects by scanning the file.
  return strToU8(`%PDF-1.4\n${body}trailer<</Root 1 0 R>>`);
}

/** How much of the picture is dark; empty boxes in place of letters are next to nothing. */
async function inkOf(picture: Uint8Array): Promise<number> {
  const image = await loadImage(Buffer.from(picture));
  const context = createCanvas(image.width, image.height).getContext('2d');
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, image.width, image.height);
  // Looks at the red channel alone, every fourth value, which is enough for black on white.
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
  const { files } = await read(pdfWith(font, text));
  expect(await inkOf(files[0]!.picture as Uint8Array)).toBeGreaterThan(6);
});

/**
 * A table and a box whose field holds a question mark, to be replaced by the slide's number. The
 * shape ids 90 and 91 are there for the timing markup to tell them apart from others.
 */
const SHAPES = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="90"/></p:nvGraphicFramePr>
<p:xfrm><a:off x="0" y="0"/><a:ext cx="6000000" cy="900000"/></p:xfrm><a:tbl><a:tblGrid><a:gridCol w="1"/><a:gridCol w="2"/></a:tblGrid>
<a:tr h="400000"><a:tc><a:p><a:r><a:t>题型</a:t></a:r></a:p></a:tc></a:tr></a:tbl></p:graphicFrame>
<p:sp><p:nvSpPr><p:cNvPr id="91" name="Number"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>
<p:spPr><a:xfrm><a:off x="0" y="5000000"/><a:ext cx="9000000" cy="1200000"/></a:xfrm></p:spPr>
<p:txBody><a:bodyPr/><a:p><a:fld id="{0}" type="slidenum"><a:rPr sz="6000"/><a:t>?</a:t></a:fld></a:p></p:txBody></p:sp>`;

/** The demo's presentation with a table and a slide number on each slide; the second slide is hidden. */
async function deck(): Promise<Uint8Array> {
  const files: Files = await unpack(await sample('slides.pptx'));
  // Takes the slides themselves; their relation files end in .rels and don't match.
  for (const path of Object.keys(files).filter((name) => /slides\/slide\d\.xml$/.test(name))) {
    const slide = strFromU8(files[path]!).replace('</p:spTree>', `${SHAPES}</p:spTree>`);
    files[path] = strToU8(path.endsWith('slide2.xml') ? slide.replace('<p:sld ', '<p:sld show="0" ') : slide);
  }
  return zipSync(files);
}

test('tables of slides can be read, and hidden slides are left out', async () => {
  const { pageCount, text } = await read(await deck());
  // Five slides less the hidden second one.
  expect(pageCount).toBe(4);
  expect(text).toContain('>题型</text>');
});

test('a group that appears later is hidden with all that is in it', async () => {
  const files = await unpack(await sample('slides.pptx'));
  const path = 'ppt/slides/slide1.xml';
  // The entrance effect targets shape 80, the group, and not the table inside it. The table must
  // be hidden all the same until the click.
  const effect = '<p:cTn presetClass="entr"><p:spTgt spid="80"/></p:cTn>';
  const click = '<p:cTn><p:stCondLst><p:cond delay="indefinite"/></p:stCondLst></p:cTn>';
  const sequence = `<p:cTn nodeType="mainSeq"><p:childTnLst><p:par>${click}${effect}</p:par></p:childTnLst></p:cTn>`;
  const group = `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="80"/></p:nvGrpSpPr>${SHAPES}</p:grpSp></p:spTree>`;
  const slide = strFromU8(files[path]!)
    .replace('</p:spTree>', group)
    .replace('</p:sld>', `${sequence}</p:sld>`);
  files[path] = strToU8(slide);
  // The first slide gives two pages, before and after its click, so the table is missing on the
  // first and there on the second.
  const pages = (await read(zipSync(files))).files.slice(0, 2);
  expect(pages.map(({ picture }) => (picture as string).includes('题型'))).toEqual([false, true]);
});

/**
 * The pages after a click stand behind all others: 3_1 is page 3 after its first click.
 */
const NAMES = ['1', '2', '3', '4', '3_1', '3_2', '3_3'];

test('each click of a slide show becomes a slide, with what is to be seen then and the slide’s own number', async () => {
  const { bytes, names } = await spreadClicks(await deck());
  expect(names).toEqual(NAMES);
  const files = await unpack(bytes);
  // The file slide4 is the third page shown, as the second slide is hidden, yet its own number
  // stays 4. The steps are copies of it and must show 4 too, not their place in the new file.
  const shown = ['slide4', 'step1', 'step2', 'step3'].map((name) => {
    const slide = strFromU8(files[`ppt/slides/${name}.xml`]!);
    expect(slide).toContain('<a:t>4</a:t>');
    return ['x = 300', 'x = 2', '小时后相遇'].filter((text) => slide.includes(text));
  });
  // Each click reveals one more of the three texts.
  expect(shown.map(({ length }) => length)).toEqual([0, 1, 2, 3]);
});

test('the page that is shown is drawn next, then those that a row asks for', async () => {
  const drawnWith = async (ask: (orders: Int32Array) => void) => {
    const orders = beginOrders();
    const drawn: string[] = [];
    await readPages({ bytes: await sample('handout.pdf'), orders }, async (name) => {
      // The orders come in when the first page is offered, so page 1 is always first and they
      // decide about the rest. Nothing is drawn here, only the names are noted.
      if (drawn.push(name) === 1) ask(orders);
    });
    return drawn.join(' ');
  };
  const shown = (orders: Int32Array) => {
    awaitPage(orders, 3, false);
    [2, 3].forEach((page) => awaitPage(orders, page, true));
  };
  // In plain order page 2 would come before 3; the awaited page overtakes it.
  expect(await drawnWith(shown)).toBe('1 3 2');
  expect(await drawnWith((orders) => awaitPage(orders, 3, true))).toBe('1 3 2');
});

test.skipIf(!office)('LibreOffice draws old documents', async () => {
  // RTF gives font sizes in half points, so these letters are 100 points high and leave enough ink
  // to measure.
  const old = await read(strToU8('{\\rtf1\\fs200 MMMM}'), office);
  expect(await inkOf(old.files[0]!.picture as Uint8Array)).toBeGreaterThan(1);
});

test.skipIf(!office)('a document shows no file of the machine on which it is converted', async () => {
  const image = `<img src="${pathToFileURL(samplePath('board.jpg'))}" width="600" height="600">`;
  const { files } = await read(strToU8(`<html><body><p>MM</p>${image}</body></html>`), office);
  const ink = await Promise.all(files.map(({ picture }) => inkOf(picture as Uint8Array)));
  // The picture would cover a good part of the page; two small letters stay below one percent.
  expect(Math.max(...ink)).toBeLessThan(1);
});

test.skipIf(!office)('a web page loads nothing from the network while it is converted', async () => {
  const asked: string[] = [];
  // Notes each request it gets. The page asks in two ways, by a style sheet and by a background,
  // and neither may arrive.
  const server = createServer(({ url = '' }, response) => {
    asked.push(url);
    response.end();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const head = `<head><link rel="stylesheet" href="${origin}/a.css"></head>`;
  await read(strToU8(`<html>${head}<body background="${origin}/b.png"><p>MM</p></body></html>`), office);
  server.close();
  expect(asked).toEqual([]);
});

test.skipIf(!office).each(['pptx', 'ppt'])('LibreOffice draws the clicks of a %s', async (format) => {
  const newDeck = await deck();
  // The old format is made from the same slides by LibreOffice itself, so both formats must give
  // the same pages.
  const bytes = format === 'ppt' ? await convertOffice(office!, 'pptx', newDeck, 'ppt') : newDeck;
  const { files, problem } = await read(bytes!, office);
  expect(problem).toBeUndefined();
  expect(files.map(({ name }) => name)).toEqual(['1', '2', '3', '3_1', '3_2', '3_3', '4']);
  // Page 3 and its three clicks. Ink must grow from each to the next, and four different values
  // show that no click was lost.
  const ink = await Promise.all(files.slice(2, 6).map(({ picture }) => inkOf(picture as Uint8Array)));
  expect(ink).toEqual(ink.toSorted((one, other) => one - other));
  expect(new Set(ink).size).toBe(4);
});

test.each([
  ['a film', '<a:videoFile r:link="rId9"/>', true],
  ['the sound of a click', '<a:snd r:embed="rId9"/>', false],
])('whether slides lose something that plays is known: %s', async (_what, markup, hasMedia) => {
  const files = await unpack(await sample('slides.pptx'));
  const path = 'ppt/slides/slide1.xml';
  // Only the first closing tag is replaced, so a single shape gets the film or sound.
  files[path] = strToU8(strFromU8(files[path]!).replace('</p:nvPr>', `${markup}</p:nvPr>`));
  const bytes = zipSync(files);
  expect(await read(bytes)).toMatchObject({ hasMedia });
  const drawn = await unpack((await spreadClicks(bytes)).bytes);
  // The link to the film must be gone from the slides that are handed on for drawing.
  expect(strFromU8(drawn[path]!).includes('r:link="rId9"')).toBe(false);
});
