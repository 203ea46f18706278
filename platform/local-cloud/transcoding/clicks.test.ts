import { expect, test } from 'vitest';
import { hiddenByClicks } from './clicks';
import { parseXml } from './xml';

/** "+A" comes, "-A" goes; a step that begins with ">" comes with the slide. */
function slideWith(...steps: string[]) {
  const effect = (change: string) =>
    `<p:par><p:cTn presetClass="${change[0] === '+' ? 'entr' : 'exit'}"><p:spTgt spid="${change[1]}"/></p:cTn></p:par>`;
  const begin = '<p:cond evt="onBegin" delay="0"/>';
  const markup = steps.map(
    (step) =>
      `<p:par><p:cTn><p:stCondLst><p:cond delay="indefinite"/>${step[0] === '>' ? begin : ''}</p:stCondLst>
      ${step
        .match(/[+-]\w/g)!
        .map(effect)
        .join('')}</p:cTn></p:par>`,
  );
  return parseXml(
    `<p:cTn nodeType="mainSeq"><p:childTnLst>${markup.join('')}</p:childTnLst></p:cTn>`.replace(/\n\s*/g, ''),
  );
}

test.each([
  ['fills by itself', ['> +A +B'], ['']],
  ['fills by itself before the first click', ['> +A -B', '+C'], ['BC', 'B']],
  ['has a shape that comes, goes and comes again', ['+A', '-A', '+A'], ['A', '', 'A', '']],
  ['has a shape that goes and comes back', ['-A +B', '+A -B'], ['B', 'A', 'B']],
  ['has a click that changes nothing in the end', ['+A -A', '+B'], ['AB', 'A']],
])('a slide that %s shows what is there after each click', (_what, steps, hidden) => {
  expect(hiddenByClicks(slideWith(...steps)).map((names) => [...names].sort().join(''))).toEqual(hidden);
});
