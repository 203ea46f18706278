import { all, at, type Element } from './xml';

const MOST_CLICKS = 30;
/** Of all slides, each as often as it has clicks: a larger presentation is shown without them. */
export const LONGEST_MARKUP = 128 * 1024 * 1024;
export const SHAPES = ['p:sp', 'p:pic', 'p:graphicFrame', 'p:grpSp', 'p:cxnSp'];

export interface Change {
  /** The id of a shape or paragraph. */
  target: string;
  comes: boolean;
}

/** What happens between two clicks of an animated slide. */
export interface Step {
  /** Others come with the slide, or after it. */
  isClick: boolean;
  changes: Change[];
}

/**
 * What is hidden when the slide is there, and after each click that changes something. Of several changes of a shape
 * the latest one counts.
 */
export function hiddenInTurn(steps: readonly Step[]): Set<string>[] {
  const hidden = new Set<string>();
  const hide = (target: string, isHidden: boolean) => (isHidden ? hidden.add(target) : hidden.delete(target));
  // Before them all is what undoing them leaves.
  for (const { target, comes } of steps.flatMap(({ changes }) => changes).reverse()) hide(target, comes);

  const pictures = [new Set(hidden)];
  for (const { isClick, changes } of steps) {
    for (const { target, comes } of changes) hide(target, !comes);
    const last = pictures.at(-1)!;
    if (hidden.size === last.size && [...hidden].every((target) => last.has(target))) continue;
    if (!isClick || pictures.length > MOST_CLICKS) pictures.pop();
    pictures.push(new Set(hidden));
  }
  return pictures;
}

export const idOf = (shape: Element) => all(shape, 'p:cNvPr')[0]?.attributes.id ?? '';
const countParagraphs = (shape: Element) =>
  at(shape, 'p:txBody')?.children.filter(({ name }) => name === 'a:p').length ?? 0;

/** `shapes`: by id, how many paragraphs they have. Effects outlive deleted shapes and paragraphs. */
function changesOf(effect: Element, shapes: ReadonlyMap<string, number>): Change[] {
  const { presetClass } = effect.attributes;
  if (presetClass !== 'entr' && presetClass !== 'exit') return [];
  const comes = presetClass === 'entr';
  return all(effect, 'p:spTgt').flatMap((shape) => {
    const id = shape.attributes.spid ?? '';
    const paragraphs = shapes.get(id);
    if (paragraphs === undefined) return [];
    const range = all(shape, 'p:pRg')[0]?.attributes;
    if (!range) return [{ target: id, comes }];
    const [first, last] = [Number(range.st), Math.min(Number(range.end), paragraphs - 1)];
    return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => ({
      target: `${id}/${first + index}`,
      comes,
    }));
  });
}

/** Presentations leave it out. */
export const isHiddenSlide = (slide: Element): boolean =>
  ['0', 'false'].includes(at(slide, 'p:sld')?.attributes.show ?? '');

/** A step with two conditions begins with the slide, without waiting for the click that the other one names. */
function awaitsClick(step: Element): boolean {
  const conditions = at(step, 'p:cTn', 'p:stCondLst')?.children ?? [];
  return (
    conditions.some(({ attributes }) => attributes.delay === 'indefinite') &&
    conditions.every(({ attributes }) => attributes.evt !== 'onBegin')
  );
}

/** Shapes by their ids, single paragraphs as "id/number": see `hiddenInTurn`. */
export function hiddenByClicks(slide: Element): Set<string>[] {
  const sequence = all(slide, 'p:cTn').find(({ attributes }) => attributes.nodeType === 'mainSeq');
  const steps = at(sequence, 'p:childTnLst')?.children ?? [];
  const shapes = new Map<string, number>();
  // A text with formulas stands there twice, once as a picture for older programs.
  for (const shape of all(slide, ...SHAPES)) {
    shapes.set(idOf(shape), Math.max(countParagraphs(shape), shapes.get(idOf(shape)) ?? 0));
  }
  return hiddenInTurn(
    steps.map((step) => ({
      isClick: awaitsClick(step),
      changes: all(step, 'p:cTn').flatMap((effect) => changesOf(effect, shapes)),
    })),
  );
}
