/*
 * Checks `spreadOldClicks` on small made-up presentations. The helpers build just enough markup
 * for its patterns to match: pages with a main sequence, a style that hides a page, and a master
 * with a page number. The packed result is unpacked again, and its slides are compared by what
 * they show.
 */
import { strFromU8, strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { unpack } from './package';
import { spreadOldClicks } from './spread-old-clicks';

/**
 * One click that lets one target appear.
 */
const effect = (target: string) =>
  `<anim:par smil:begin="next"><anim:par presentation:preset-class="entrance"><anim:set smil:targetElement="${target}"/></anim:par></anim:par>`;
const slide = (style: string, content: string, ...targets: string[]) =>
  `<draw:page draw:name="x" draw:style-name="${style}" draw:master-page-name="Default">${content}<anim:par><anim:seq presentation:node-type="main-sequence">${targets.map(effect).join('')}</anim:seq></anim:par></draw:page>`;
/**
 * Has a `draw:plugin` that closes itself, while that of `ITEM` has content: both forms must be
 * removed.
 */
const BOX = '<draw:g xml:id="id1"><text:p>box</text:p></draw:g><draw:plugin xlink:href="a/"/>';
const ITEM =
  '<text:list-item><text:p xml:id="id2"><text:span>A &amp; 题</text:span></text:p></text:list-item><draw:plugin><draw:param/></draw:plugin>';

const presentation = (...slides: string[]) =>
  zipSync({
    'content.xml': strToU8(
      `<style:style style:name="dp2" style:family="drawing-page"><x presentation:visibility="hidden"/></style:style>${slides.join('')}<presentation:settings/>`,
    ),
    'styles.xml': strToU8(
      '<style:master-page style:name="Default"><text:page-number>0</text:page-number></style:master-page></office:master-styles>',
    ),
  });

// The first slide is hidden by its style `dp2`, so it gets no name and no copies, although it has
// a click.
test('each click of an old presentation becomes a slide behind the others, with its own number', async () => {
  const source = presentation(slide('dp2', BOX, 'id1'), slide('dp1', BOX + ITEM, 'id1', 'id2'));
  const { bytes, names } = (await spreadOldClicks(source))!;
  expect(names).toEqual(['1', '1_1', '1_2']);
  const files = await unpack(bytes);
  expect(strFromU8(files['content.xml']!)).not.toContain('draw:plugin');
  const slides = strFromU8(files['content.xml']!).match(/<draw:page .*?<\/draw:page>/g)!;
  const shown = slides.map((markup) => [
    !markup.includes('draw:display="none"'),
    markup.includes('A &amp; 题'),
    markup.includes('<text:list-item>'),
  ]);
  // In order: the hidden slide, untouched; the second before any click; then its copies after one
  // and two clicks, which stand last.
  expect(shown).toEqual([
    [true, false, false],
    [false, false, false],
    [true, false, false],
    [true, true, true],
  ]);
  // "A", a space, the entity as one character and another space make four narrow blanks, the
  // Chinese character a wide one.
  expect(slides[1]).toContain(`>${'\u00a0'.repeat(4)}\u3000<`);
  // The first copy shows 2, not 1, because hidden slides count for the printed number.
  const master = /draw:master-page-name="(\w+)"/.exec(slides[2]!)![1];
  expect(strFromU8(files['styles.xml']!)).toContain(`style:name="${master}">2<`);
});

test('an old presentation without clicks is left as it is', async () => {
  expect(await spreadOldClicks(presentation(slide('dp1', BOX)))).toBeUndefined();
});
