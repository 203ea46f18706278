import { strFromU8, strToU8, zipSync } from 'fflate';
import { hiddenAfter, readClicks } from './clicks';
import { relationsPath, unpack, type Files } from './package';
import { parseXml } from './xml';

const DECK = 'ppt/presentation.xml';
const DECK_RELATIONS = relationsPath(DECK);
const TYPES = '[Content_Types].xml';
const SLIDE_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.slide+xml';
const SLIDE_RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/slide';
/** Slide numbers end below 2^31. */
const FIRST_FREE_ID = 2_000_000_000;

export interface SpreadDeck {
  bytes: Uint8Array;
  /** By slide, how many slides follow that show it after a click. */
  clicks: number[];
}

const widthKeepingBlank = (text: string) =>
  text.replace(/&\w+;|[^\s]/g, (character) => (character > '\u2e7f' ? '\u3000' : '\u00a0'));

/** Removes hidden shapes, and blanks hidden paragraphs so that the layout stays. */
function hide(slide: string, hidden: Set<string>): string {
  return slide.replace(/<p:(sp|pic|graphicFrame|grpSp|cxnSp)>[\s\S]*?<\/p:\1>/g, (shape) => {
    const id = /<p:cNvPr\b[^>]*?\bid="(\d+)"/.exec(shape)?.[1] ?? '';
    if (hidden.has(id)) return '';
    let paragraph = 0;
    return shape.replace(/<a:p>[\s\S]*?<\/a:p>/g, (markup) =>
      hidden.has(`${id}/${paragraph++}`)
        ? markup.replace(/(<a:t>)([^<]*)/g, (_all, tag, text) => tag + widthKeepingBlank(text))
        : markup,
    );
  });
}

/** Copies each slide once per click of its animation: a PDF has static pages only. */
export async function spreadClicks(bytes: Uint8Array): Promise<SpreadDeck> {
  const files: Files = await unpack(bytes);
  const read = (path: string) => (files[path] ? strFromU8(files[path]) : '');
  const write = (path: string, text: string) => void (files[path] = strToU8(text));

  const targets = Object.fromEntries(
    [...read(DECK_RELATIONS).matchAll(/<Relationship\b[^>]*>/g)].map(([tag]) => [
      / Id="([^"]*)"/.exec(tag)?.[1],
      / Target="(?:\/ppt\/)?([^"]*)"/.exec(tag)?.[1],
    ]),
  );
  const clicks: number[] = [];
  let [types, relations, count] = ['', '', 0];
  const deck = read(DECK).replace(/<p:sldId\b[^>]*?\br:id="([^"]*)"[^>]*\/>/g, (entry, relation) => {
    const path = `ppt/${targets[relation]}`;
    // Hidden slides are converted too.
    const slide = read(path).replace(/(<p:sld\b[^>]*) show="(?:0|false)"/, '$1');
    const steps = readClicks(parseXml(slide));
    clicks.push(steps.length);
    // A notes part may have one slide only.
    const links = read(relationsPath(path)).replace(/<Relationship\b[^>]*notesSlide"[^>]*\/>/, '');
    const copies = steps.map((_click, index) => {
      const name = `step${++count}`;
      write(`ppt/slides/${name}.xml`, hide(slide, hiddenAfter(steps, index + 1)));
      write(relationsPath(`ppt/slides/${name}.xml`), links);
      types += `<Override PartName="/ppt/slides/${name}.xml" ContentType="${SLIDE_TYPE}"/>`;
      relations += `<Relationship Id="${name}" Type="${SLIDE_RELATION}" Target="slides/${name}.xml"/>`;
      return `<p:sldId id="${FIRST_FREE_ID + count}" r:id="${name}"/>`;
    });
    write(path, hide(slide, hiddenAfter(steps, 0)));
    return entry + copies.join('');
  });
  write(DECK, deck);
  write(DECK_RELATIONS, read(DECK_RELATIONS).replace('</Relationships>', `${relations}$&`));
  write(TYPES, read(TYPES).replace('</Types>', `${types}$&`));
  return { bytes: zipSync(files, { level: 0 }), clicks };
}
