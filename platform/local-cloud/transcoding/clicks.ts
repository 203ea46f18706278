import { all, at, type Element } from './xml';

const MOST_CLICKS = 30;

/** Changes by one click in the slide show: shapes by id, single paragraphs as "id/number". */
export interface Click {
  appears: string[];
  goes: string[];
}

function targetsOf(effect: Element): string[] {
  return all(effect, 'p:spTgt').flatMap((target) => {
    const id = target.attributes.spid ?? '';
    const range = all(target, 'p:pRg')[0]?.attributes;
    if (!range) return [id];
    const [first, last] = [Number(range.st), Number(range.end)];
    return Array.from({ length: Math.max(0, last - first) + 1 }, (_, index) => `${id}/${first + index}`);
  });
}

/** Presentations leave it out. */
export const isHiddenSlide = (slide: Element): boolean =>
  ['0', 'false'].includes(at(slide, 'p:sld')?.attributes.show ?? '');

/** The clicks of a slide in their order; what comes by itself belongs to the click before it. */
export function readClicks(slide: Element): Click[] {
  const sequence = all(slide, 'p:cTn').find(({ attributes }) => attributes.nodeType === 'mainSeq');
  const clicks: Click[] = [];
  for (const step of at(sequence, 'p:childTnLst')?.children ?? []) {
    const waits = at(step, 'p:cTn', 'p:stCondLst', 'p:cond')?.attributes.delay === 'indefinite';
    if (!waits) continue;
    const effects = all(step, 'p:cTn');
    const targets = (kind: string) =>
      effects.filter(({ attributes }) => attributes.presetClass === kind).flatMap(targetsOf);
    const click = { appears: targets('entr'), goes: targets('exit') };
    if (click.appears.length > 0 || click.goes.length > 0) clicks.push(click);
  }
  return clicks.slice(0, MOST_CLICKS);
}

/** Shapes and paragraphs that are hidden after so many clicks. */
export function hiddenAfter(clicks: Click[], count: number): Set<string> {
  return new Set(clicks.flatMap(({ appears, goes }, index) => (index < count ? goes : appears)));
}
