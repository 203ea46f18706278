import { strFromU8, strToU8, zipSync } from 'fflate';
import { hiddenByClicks, idOf, isHiddenSlide, LONGEST_MARKUP, SHAPES } from './clicks';
import { relationsPath, resolvePath, unpack } from './package';
import { all, at, parseXml, writeXml, type Element } from './xml';

const DECK = 'ppt/presentation.xml';
const TYPES = '[Content_Types].xml';
const SLIDE_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.slide+xml';
const SLIDE_RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/slide';
/** Slide numbers end below 2^31. */
const FIRST_FREE_ID = 2_000_000_000;
/** LibreOffice waits 20 s for a picture of a film or sound that has none. */
const MEDIA = ['a:audioFile', 'a:videoFile', 'a:wavAudioFile', 'a:quickTimeFile'];

export interface SpreadDeck {
  bytes: Uint8Array;
  /** Of the pages, in their order: "3" is the third slide that is shown, "3_1" shows it after its first click. */
  names: string[];
}

const newElement = (name: string, attributes: Record<string, string>): Element => ({
  name,
  attributes,
  children: [],
  text: '',
});

/** Texts that keep their room but can't be seen. */
const blank = (element: Element): Element => ({
  ...element,
  text: element.text.replace(/\S/g, (character) => (character > '\u2e7f' ? '\u3000' : '\u00a0')),
  children: element.children.map(blank),
});

const BULLETS = ['a:buNone', 'a:buAutoNum', 'a:buChar', 'a:buBlip'];
const BEHIND_BULLETS = ['a:tabLst', 'a:defRPr', 'a:extLst'];

function blankParagraph(paragraph: Element): Element {
  const { attributes, children } = at(paragraph, 'a:pPr') ?? newElement('a:pPr', {});
  const isBehind = ({ name }: Element) => BEHIND_BULLETS.includes(name);
  const format = {
    ...newElement('a:pPr', { ...attributes, indent: '0' }),
    children: [
      ...children.filter((part) => !BULLETS.includes(part.name) && !isBehind(part)),
      newElement('a:buNone', {}),
      ...children.filter(isBehind),
    ],
  };
  const texts = paragraph.children.filter(({ name }) => name !== 'a:pPr').map(blank);
  return { ...paragraph, children: [format, ...texts] };
}

/** Without hidden shapes; hidden paragraphs are blank, so that the others stay where they are. */
function hide(element: Element, hidden: Set<string>): Element {
  const children = element.children.flatMap((child) => {
    if (!SHAPES.includes(child.name)) return hide(child, hidden);
    const id = idOf(child);
    if (hidden.has(id)) return [];
    const body = at(child, 'p:txBody');
    if (!body) return hide(child, hidden);
    let number = 0;
    const paragraphs = body.children.map((part) =>
      part.name === 'a:p' && hidden.has(`${id}/${number++}`) ? blankParagraph(part) : part,
    );
    const shown = { ...body, children: paragraphs };
    return { ...child, children: child.children.map((part) => (part === body ? shown : part)) };
  });
  return { ...element, children };
}

/** Without media, and with slide numbers as plain text: they are counted anew when slides are added. */
function prepare(element: Element, slideNumber: string): Element {
  if (element.name === 'a:fld' && element.attributes.type === 'slidenum') {
    const parts = element.children.filter(({ name }) => name === 'a:rPr');
    return {
      ...newElement('a:r', {}),
      children: [...parts, { ...newElement('a:t', {}), text: slideNumber }],
    };
  }
  const children = element.children.filter(({ name }) => !MEDIA.includes(name));
  return { ...element, children: children.map((child) => prepare(child, slideNumber)) };
}

/** Adds a copy of each slide for each click of its animation: a PDF has static pages only. */
export async function spreadClicks(bytes: Uint8Array): Promise<SpreadDeck> {
  const files = await unpack(bytes);
  const read = (path: string) => parseXml(strFromU8(files[path]!));
  let written = 0;
  function write(path: string, content: Element): void {
    files[path] = strToU8(writeXml(content));
    written += files[path].length;
    if (written > LONGEST_MARKUP) throw new Error('The clicks take too much room');
  }

  const [deck, relations, types] = [DECK, relationsPath(DECK), TYPES].map(read) as [
    Element,
    Element,
    Element,
  ];
  const presentation = at(deck, 'p:presentation')!;
  const slides = at(presentation, 'p:sldIdLst')!;
  const targets = Object.fromEntries(
    all(relations, 'Relationship').map(({ attributes }) => [
      attributes.Id,
      resolvePath(DECK, attributes.Target ?? ''),
    ]),
  );
  const firstNumber = Number(presentation.attributes.firstSlideNum ?? 1);
  const names: string[] = [];
  const stepNames: string[] = [];
  for (const [index, entry] of [...slides.children].entries()) {
    const path = targets[entry.attributes['r:id'] ?? '']!;
    const slide = prepare(read(path), `${firstNumber + index}`);
    if (isHiddenSlide(slide)) continue;
    names.push(`${names.length + 1}`);
    const [first, ...later] = hiddenByClicks(slide);
    write(path, hide(slide, first!));
    // A notes part may have one slide only.
    const links = files[relationsPath(path)] && read(relationsPath(path));
    if (links) {
      const [list] = links.children as [Element];
      list.children = list.children.filter(({ attributes }) => !attributes.Type?.endsWith('/notesSlide'));
    }
    for (const [step, hidden] of later.entries()) {
      stepNames.push(`${names.length}_${step + 1}`);
      const name = `step${stepNames.length}`;
      const copy = `ppt/slides/${name}.xml`;
      write(copy, hide(slide, hidden));
      if (links) write(relationsPath(copy), links);
      const part = { PartName: `/${copy}`, ContentType: SLIDE_TYPE };
      types.children[0]!.children.push(newElement('Override', part));
      const relation = { Id: name, Type: SLIDE_RELATION, Target: `slides/${name}.xml` };
      relations.children[0]!.children.push(newElement('Relationship', relation));
      // Behind all others, which so keep the numbers that their masters show.
      const id = `${FIRST_FREE_ID + stepNames.length}`;
      slides.children.push(newElement('p:sldId', { id, 'r:id': name }));
    }
  }
  write(DECK, deck);
  write(relationsPath(DECK), relations);
  write(TYPES, types);
  return { bytes: zipSync(files, { level: 0 }), names: [...names, ...stepNames] };
}
