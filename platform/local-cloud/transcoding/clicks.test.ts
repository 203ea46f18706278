/*
 * Feeds small hand-built slides through parseXml into hiddenByClicks and compares the hidden
 * shapes with the expected ones. The first entry of a result is the slide before any click, and
 * each further entry is the state after a click that changed something. Names are sorted first,
 * since the order inside a set is of no interest.
 */
import { expect, test } from 'vitest';
import { hiddenByClicks } from './clicks';
import { parseXml } from './xml';

/** "+A" comes, "-A" goes; a step that begins with ">" comes with the slide. */
function slideWith(...steps: string[]) {
  const effect = (change: string) =>
    `<p:par><p:cTn presetClass="${change[0] === '+' ? 'entr' : 'exit'}"><p:spTgt spid="${change[1]}"/></p:cTn></p:par>`;
  // Joins the "indefinite" condition instead of replacing it, so the case proves that onBegin wins
  // over waiting for a click.
  const begin = '<p:cond evt="onBegin" delay="0"/>';
  const markup = steps.map(
    (step) =>
      `<p:par><p:cTn><p:stCondLst><p:cond delay="indefinite"/>${step[0] === '>' ? begin : ''}</p:stCondLst>
      ${step
        .match(/[+-]\w/g)!
        .map(effect)
        .join('')}</p:cTn></p:par>`,
  );
  const shapes = [...'ABC'].map((id) => `<p:sp><p:cNvPr id="${id}"/></p:sp>`).join('');
  return parseXml(
    `${shapes}<p:cTn nodeType="mainSeq"><p:childTnLst>${markup.join('')}</p:childTnLst></p:cTn>`.replace(
      /\n\s*/g,
      '',
    ),
  );
}

// Traced for "-A +B", "+A -B": undoing all changes backwards leaves B hidden, the first click
// hides A and shows B, the second swaps them again, hence B, A, B.
test.each([
  ['fills by itself', ['> +A +B'], ['']],
  ['fills by itself before the first click', ['> +A -B', '+C'], ['BC', 'B']],
  ['has a shape that comes, goes and comes again', ['+A', '-A', '+A'], ['A', '', 'A', '']],
  ['has a shape that goes and comes back', ['-A +B', '+A -B'], ['B', 'A', 'B']],
  ['has a click that changes nothing in the end', ['+A -A', '+B'], ['AB', 'A']],
  ['has a click for a shape that was deleted', ['+X', '+B'], ['B', '']],
])('a slide that %s shows what is there after each click', (_what, steps, hidden) => {
  expect(hiddenByClicks(slideWith(...steps)).map((names) => [...names].sort().join(''))).toEqual(hidden);
});

test('paragraphs come one by one, also beside formulas, and those that were deleted need no click', () => {
  const text = (paragraphs: number) =>
    `<p:sp><p:cNvPr id="7"/><p:txBody>${'<a:p></a:p>'.repeat(paragraphs)}</p:txBody></p:sp>`;
  const step = (first: number, last: number) =>
    `<p:par><p:cTn><p:stCondLst><p:cond delay="indefinite"/></p:stCondLst></p:cTn><p:cTn presetClass="entr"><p:spTgt spid="7"><p:pRg st="${first}" end="${last}"/></p:spTgt></p:cTn></p:par>`;
  // With three paragraphs the huge end is cut to index 2, and 5 to 5 yields no change, so no
  // fourth picture appears.
  const steps = step(0, 0) + step(1, 4_294_967_290) + step(5, 5);
  // Both copies have id 7; the larger count, 3, must win although the copy with 1 comes later.
  const slide = `<mc:Choice>${text(3)}</mc:Choice><mc:Fallback>${text(1)}</mc:Fallback><p:cTn nodeType="mainSeq"><p:childTnLst>${steps}</p:childTnLst></p:cTn>`;
  expect(hiddenByClicks(parseXml(slide)).map((names) => [...names].sort())).toEqual([
    ['7/0', '7/1', '7/2'],
    ['7/1', '7/2'],
    [],
  ]);
});
