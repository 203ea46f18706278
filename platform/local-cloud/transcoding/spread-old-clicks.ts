/*
 * Turns each click of a converted old presentation into a page of its own, working on the markup
 * as text and parsing only the animations. `spreadOldClicks` goes through the pages of the
 * content, has `stepsOf` read the clicks, and lets `hide` make the first state in place and the
 * later ones as copies. Copies go behind the last page and use a master from `numberedMaster` that
 * shows the number of their source slide.
 */
import { strFromU8, strToU8, zipSync } from 'fflate';
import { hiddenInTurn, LONGEST_MARKUP, type Change, type Step } from './clicks';
import { unpack } from './package';
import type { SpreadDeck } from './spread-clicks';
import { all, parseXml, type Element } from './xml';

const CONTENT = 'content.xml';
const STYLES = 'styles.xml';
const SLIDE = /<draw:page .*?<\/draw:page>/gs;
const MASTER = / draw:master-page-name="([^"]*)"/;
/** LibreOffice waits 20 s for a picture of a film or sound that has none. */
const MEDIA = /<draw:plugin\b[^>]*(?:\/>|(?<!\/)>.*?<\/draw:plugin>)/gs;
const EFFECTS = ['anim:par', 'anim:iterate'];

/**
 * Only effects that let something come or go matter; emphasis and the like change nothing here.
 */
function changesOf(effect: Element): Change[] {
  const kind = effect.attributes['presentation:preset-class'] ?? '';
  if (!['entrance', 'exit'].includes(kind)) return [];
  // The effect itself is included because an `anim:iterate` can name the target directly.
  return [effect, ...all(effect, 'anim:set', 'anim:iterate')].flatMap(({ attributes }) => {
    const target = attributes['smil:targetElement'];
    return target ? [{ target, comes: kind === 'entrance' }] : [];
  });
}

function stepsOf(slide: string): Step[] {
  // Greedy, so it reaches from the first opening tag to the last closing one and keeps nested
  // parts together.
  const [animation = ''] = /<anim:par\b.*<\/anim:par>/s.exec(slide) ?? [];
  const sequence = all(parseXml(animation), 'anim:seq').find(
    ({ attributes }) => attributes['presentation:node-type'] === 'main-sequence',
  );
  return (sequence?.children ?? []).map((step) => ({
    isClick: step.attributes['smil:begin'] === 'next',
    changes: all(step, ...EFFECTS).flatMap(changesOf),
  }));
}

const blank = (markup: string) =>
  markup.replace(/>([^<]+)</g, (_, text: string) => {
    // An entity is one character to the reader: `&amp;` must leave one blank, not five.
    const shown = text.replace(/&\w+;/g, ' ');
    return `>${shown.replace(/./gs, (character) => (character > '\u2e7f' ? '\u3000' : '\u00a0'))}<`;
  });

/** Without hidden shapes; hidden paragraphs lose their bullets and are blank, so that the others stay where they are. */
function hide(slide: string, hidden: Set<string>): string {
  // Paragraphs go first. The last step passes over them, since it would take away their room with
  // `display="none"`.
  return slide
    .replace(
      /(<text:list-item>)?<text:p\b[^>]* xml:id="(\w+)"[^>]*(?<!\/)>.*?<\/text:p>(?=(<text:list|<\/text:list-item>)?)/gs,
      (paragraph, item: string | undefined, id: string, isAlone: string | undefined) => {
        if (!hidden.has(id)) return paragraph;
        // A paragraph outside a list, or with more than a nested list behind it in its item, only
        // turns blank.
        if (!item || !isAlone) return blank(paragraph);
        const text = blank(paragraph.slice(item.length));
        // A header has no bullet. The new item takes the closing tag left from the old one, and
        // holds a nested list if there is one; if it stays empty, the next replacement removes it.
        return `<text:list-header>${text}</text:list-header><text:list-item>`;
      },
    )
    .replaceAll('<text:list-item></text:list-item>', '')
    .replace(/<(?!text:p\b)[^>]* xml:id="(\w+)"/g, (shape, id: string) =>
      hidden.has(id) ? `${shape} draw:display="none"` : shape,
    );
}

/** LibreOffice leaves zeros out, and then takes the distances of the shape around the paragraph. */
const keepDistances = (content: string) =>
  content.replace(
    /<style:paragraph-properties (?=[^>]*fo:margin-left)(?![^>]*fo:margin-top)/g,
    '$&fo:margin-top="0cm" fo:margin-bottom="0cm" ',
  );

/** A master with the number of one slide in place of that of the page. */
function numberedMaster(styles: string, name: string, number: number): string {
  const masters = styles.match(/<style:master-page .*?<\/style:master-page>/gs) ?? [];
  const master = masters.find((markup) => markup.includes(` style:name="${name}"`)) ?? '';
  // The display name is dropped, as the copy would otherwise share it with its original. An
  // unknown master gives an empty string.
  return master
    .replace(/ style:display-name="[^"]*"/, '')
    .replace(` style:name="${name}"`, ` style:name="Slide${number}"`)
    .replace(/<text:page-number>.*?<\/text:page-number>/gs, `${number}`);
}

/**
 * As `spreadClicks`, for what LibreOffice makes of an old presentation. It keeps all details in its own format. Nothing
 * without clicks.
 */
export async function spreadOldClicks(bytes: Uint8Array): Promise<SpreadDeck | undefined> {
  const files = await unpack(bytes);
  const [content, styles] = [CONTENT, STYLES].map((path) => strFromU8(files[path]!)) as [string, string];
  // Visibility stands in the style of the page, not in the page itself. A page whose style isn't
  // found counts as shown.
  const isHidden = (slide: string) => {
    const style = /draw:style-name="(\w+)"/.exec(slide)?.[1];
    const definition = content.split(`<style:style style:name="${style}" style:family="drawing-page"`)[1];
    return definition?.split('</style:style>', 1)[0]!.includes('presentation:visibility="hidden"');
  };
  const names: string[] = [];
  const stepNames: string[] = [];
  const copies: string[] = [];
  const masters: string[] = [];
  // Counts hidden slides too, unlike `names`, so a copy prints the position of its slide in the
  // whole presentation.
  let number = 0;
  // Limits the growth: a long slide with many clicks is copied whole each time.
  let written = content.length;
  const slides = content.replace(MEDIA, '').replace(SLIDE, (slide) => {
    number += 1;
    if (isHidden(slide)) return slide;
    names.push(`${names.length + 1}`);
    // The first set is what is hidden before any click, and each later one belongs to a copy.
    const [first, ...later] = hiddenInTurn(stepsOf(slide));
    const [, master = ''] = MASTER.exec(slide) ?? [];
    // One master serves all copies of a slide.
    if (later.length > 0) masters.push(numberedMaster(styles, master, number));
    for (const [step, hidden] of later.entries()) {
      stepNames.push(`${names.length}_${step + 1}`);
      written += slide.length;
      if (written > LONGEST_MARKUP) throw new Error('The clicks take too much room');
      // `hide` must come first, as it looks for the original ids. After that "id1" becomes "id1s0"
      // in the first copy and "id1s1" in the second, so that no id occurs twice.
      copies.push(
        hide(slide, hidden)
          .replace(/ draw:name="[^"]*"/, '')
          .replace(MASTER, ` draw:master-page-name="Slide${number}"`)
          // Connectors find their shapes by their ids.
          .replace(/"(id\d+)"/g, `"$1s${copies.length}"`),
      );
    }
    return hide(slide, first!);
  });
  if (copies.length === 0) return undefined;
  // Copies belong directly behind the last page, before whatever else follows, such as settings.
  const end = slides.lastIndexOf('</draw:page>') + '</draw:page>'.length;
  files[CONTENT] = strToU8(keepDistances(slides.slice(0, end) + copies.join('') + slides.slice(end)));
  // A function as replacement keeps `$` signs in the masters from being read as patterns.
  files[STYLES] = strToU8(styles.replace('</office:master-styles>', (end) => masters.join('') + end));
  return { bytes: zipSync(files, { level: 0 }), names: [...names, ...stepNames] };
}
