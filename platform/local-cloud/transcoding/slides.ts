/*
 * Draws the slides of a pptx package as page markup, one page for each state that the clicks of a
 * slide lead to. `readSlides` takes size, slide order and theme colours from the deck, then gives
 * each slide a context with its scale, its layout and master, and a way to its pictures. For each
 * set of hidden ids, `shownIn` picks the elements left, and `drawShape` places them by `frameOf`
 * and hands over to `drawTexts` or `drawTable`. Pictures used are gathered in a set while shapes
 * are drawn, so their definitions can only be written afterwards.
 */
import { escapeMarkup } from '../http/page';
import { hiddenByClicks, idOf, isHiddenSlide, SHAPES } from './clicks';
import { drawPage, drawText, wrapText, type Frame, type PageSet } from './drawing';
import type { OfficePackage } from './package';
import { UnreadableDocument } from './problems';
import { all, at, type Element } from './xml';

const WIDTH = 1280;
/** Office lengths: 914400 to the inch; letters: hundredths of a point. */
const PER_POINT = 12700;

interface SlideContext {
  scale: number;
  colours: Record<string, string>;
  /** Layout and master: where a placeholder stands when the slide doesn't say it. */
  models: Element[];
  pictureOf(id: string): string | undefined;
  /** Ids of those that the page needs: each is in it once, however often it is seen. */
  pictures: Set<string>;
  /** Paragraphs that appear later or have gone. */
  hidden: Set<string>;
}

/**
 * Gives undefined when there is no usable colour, and callers then choose a default or draw no
 * fill. The value goes into the markup unescaped, so anything but six hex digits is refused.
 */
function colourOf(fill: Element | undefined, colours: SlideContext['colours']): string | undefined {
  const plain = at(fill, 'a:srgbClr')?.attributes.val;
  if (plain) return /^[\da-f]{6}$/i.test(plain) ? `#${plain}` : undefined;
  return colours[at(fill, 'a:schemeClr')?.attributes.val ?? ''];
}

function readColours(theme: Element | undefined): Record<string, string> {
  const colours: Record<string, string> = {};
  for (const entry of at(theme, 'a:theme', 'a:themeElements', 'a:clrScheme')?.children ?? []) {
    const value = at(entry, 'a:srgbClr')?.attributes.val ?? at(entry, 'a:sysClr')?.attributes.lastClr;
    // Cutting two characters drops the prefix: `a:accent1` is kept as `accent1`, the name that a
    // scheme colour refers to.
    if (value && /^[\da-f]{6}$/i.test(value)) colours[entry.name.slice(2)] = `#${value}`;
  }
  // Slides name text and background colours by role, the theme by dark and light. Without a theme
  // these four are undefined despite the type, so users of `tx1` need a fallback.
  return { ...colours, tx1: colours.dk1!, bg1: colours.lt1!, tx2: colours.dk2!, bg2: colours.lt2! };
}

const placeholderOf = (shape: Element) => at(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')?.attributes;

function frameOf(shape: Element, { scale, models }: SlideContext): Frame | undefined {
  const placeholder = placeholderOf(shape);
  const isSame = (other: Element) => {
    const model = placeholderOf(other);
    if (!model || !placeholder) return false;
    // An index decides alone when the slide gives one; only without it are the types compared, and
    // two missing types count as equal.
    return placeholder.idx ? model.idx === placeholder.idx : model.type === placeholder.type;
  };
  // The order matters, as the first with a complete place wins: the slide itself, then the layout,
  // then the master.
  const sources = [
    shape,
    ...(placeholder ? models.flatMap((model) => all(model, 'p:sp').filter(isSame)) : []),
  ];
  for (const source of sources) {
    // Shapes and pictures keep their place in `p:spPr`, graphic frames directly in `p:xfrm`.
    const place = at(source, 'p:spPr', 'a:xfrm') ?? at(source, 'p:xfrm');
    const [offset, extent] = [at(place, 'a:off')?.attributes, at(place, 'a:ext')?.attributes];
    if (!offset || !extent) continue;
    return {
      x: Number(offset.x) * scale,
      y: Number(offset.y) * scale,
      width: Number(extent.cx) * scale,
      height: Number(extent.cy) * scale,
    };
  }
  // With no place found, `drawShape` leaves the element out altogether.
  return undefined;
}

function drawTexts(shape: Element, frame: Frame, { scale, colours, hidden }: SlideContext): string {
  const body = at(shape, 'p:txBody');
  // Also matches types such as `ctrTitle` and `subTitle`, which so get the larger size, bold
  // letters and centring too.
  const isTitle = /title/i.test(placeholderOf(shape)?.type ?? '');
  const lines = (body?.children ?? [])
    .filter(({ name }) => name === 'a:p')
    .flatMap((paragraph, number) => {
      // The number counts paragraphs only, from 0, which is why other children are filtered out
      // first; it must match the keys in `hidden`.
      const isHidden = hidden.has(`${idOf(shape)}/${number}`);
      // The first run decides for the whole paragraph; later runs with other sizes or colours are
      // drawn like it.
      const run = all(paragraph, 'a:rPr')[0];
      // With a slide 12192000 wide, the default 2000 is 20 points, and 20 * 12700 * 1280 /
      // 12192000 gives about 26.7 units on the page.
      const points = Number(run?.attributes.sz ?? (isTitle ? 4000 : 2000)) / 100;
      const style = {
        size: points * PER_POINT * scale,
        colour: colourOf(at(run, 'a:solidFill'), colours) ?? colours.tx1 ?? '#222',
        bold: run?.attributes.b === '1' || isTitle,
      };
      const align = at(paragraph, 'a:pPr')?.attributes.algn;
      const text = all(paragraph, 'a:t', 'a:br').map((part) => (part.name === 'a:br' ? '\n' : part.text));
      // The 14 is the margin of 7 on both sides that the drawing below keeps. Hidden paragraphs
      // are wrapped as well and give empty lines, so that the texts below them don't move.
      return wrapText(text.join(''), style.size, frame.width - 14).map((line) => ({
        line: isHidden ? '' : line,
        style,
        align,
      }));
    });
  const total = lines.reduce((sum, { style }) => sum + style.size * 1.25, 0);
  const anchor = at(body, 'a:bodyPr')?.attributes.anchor ?? (isTitle ? 'ctr' : 't');
  // Never negative, so a text too long for its frame starts at the top and runs out below. With
  // 200 of height and 120 of text, centred text starts 40 down and bottom text 80 down.
  const slack = Math.max(0, frame.height - total);
  let y = frame.y + (anchor === 'ctr' ? slack / 2 : anchor === 'b' ? slack : 5);
  return lines
    .map(({ line, style, align }) => {
      // Moves to the lower edge of this line first; the baseline lies a little above it. The lines
      // must be handled in order, because `y` is carried from one to the next.
      y += style.size * 1.25;
      const baseline = y - style.size * 0.3;
      if (align === 'ctr') {
        return drawText(line, frame.x + frame.width / 2, baseline, { ...style, anchor: 'middle' });
      }
      if (align === 'r')
        return drawText(line, frame.x + frame.width - 7, baseline, { ...style, anchor: 'end' });
      return drawText(line, frame.x + 7, baseline, style);
    })
    .join('');
}

const CELL_PADDING = 8;

/** Rows grow with their texts. */
function drawTable(table: Element, frame: Frame, { scale, colours }: SlideContext): string {
  const columns = (at(table, 'a:tblGrid')?.children ?? []).map(({ attributes }) => Number(attributes.w));
  const total = columns.reduce((sum, width) => sum + width, 0);
  let { y } = frame;
  const rows = table.children.filter(({ name }) => name === 'a:tr');
  return rows
    .map((row, number) => {
      let column = 0;
      let { x } = frame;
      // A merged cell is covered by the span of one before it. It must not count as a column of
      // its own, as `column` already moved on by that span.
      const cells = row.children
        .filter(({ name, attributes }) => name === 'a:tc' && attributes.hMerge !== '1')
        .map((cell) => {
          const span = Number(cell.attributes.gridSpan ?? 1);
          const share = columns.slice(column, column + span).reduce((sum, width) => sum + width, 0);
          // Grid widths count only as shares: with columns of 1, 1 and 2 in a frame of 400, a cell
          // that spans the first two is 200 wide. The 1 avoids a division by zero for a table
          // without a grid.
          const width = (frame.width * share) / (total || 1);
          const size = (Number(all(cell, 'a:rPr')[0]?.attributes.sz ?? 1800) / 100) * PER_POINT * scale;
          const texts = all(cell, 'a:p').map((line) =>
            all(line, 'a:t').reduce((text, part) => text + part.text, ''),
          );
          const lines = wrapText(texts.join('\n'), size, width - 2 * CELL_PADDING);
          const fill =
            colourOf(at(cell, 'a:tcPr', 'a:solidFill'), colours) ?? (number === 0 ? '#e6eefc' : '#fff');
          const place = { x, width, size, lines, fill };
          column += span;
          x += width;
          return place;
        });
      const least = Number(row.attributes.h ?? 0) * scale;
      // The tallest cell sets the height of the row, but never below its own. Two lines of size 24
      // need 2 * 24 * 1.25 + 16 = 76.
      const height = Math.max(
        least,
        ...cells.map(({ lines, size }) => lines.length * size * 1.25 + 2 * CELL_PADDING),
      );
      // Kept before `y` moves on to the next row, since the cells are drawn from the upper edge.
      const top = y;
      y += height;
      return cells
        .map(
          ({ x, width, size, lines, fill }) =>
            `<rect x="${x}" y="${top}" width="${width}" height="${height}" fill="${fill}" stroke="#aab2c2"/>` +
            lines
              .map((line, index) =>
                drawText(line, x + CELL_PADDING, top + CELL_PADDING + size * (1 + index * 1.25), {
                  size,
                  bold: number === 0,
                }),
              )
              .join(''),
        )
        .join('');
    })
    .join('');
}

/** Shapes that are filled; others, like arrows, would be boxes. */
const FORMS: Partial<Record<string, (frame: Frame) => string>> = {
  // Each entry gives the extra attributes of a `rect`; an empty string still means that the shape
  // may be filled.
  rect: () => '',
  ellipse: () => 'rx="50%"',
  roundRect: ({ height }) => `rx="${height * 0.16}"`,
};

function drawShape(shape: Element, context: SlideContext): string {
  const frame = frameOf(shape, context);
  if (!frame) return '';
  const box = `x="${frame.x}" y="${frame.y}" width="${frame.width}" height="${frame.height}"`;
  if (shape.name === 'p:pic') {
    const id = all(shape, 'a:blip')[0]?.attributes['r:embed'] ?? '';
    // A picture that can't be had is left out, so no `use` points to a missing definition.
    if (!context.pictureOf(id)) return '';
    context.pictures.add(id);
    // The definition is 1 by 1 in size, so scaling by width and height stretches it to the frame.
    return `<use href="#${escapeMarkup(id)}" transform="translate(${frame.x} ${frame.y}) scale(${frame.width} ${frame.height})"/>`;
  }
  if (shape.name === 'p:graphicFrame') {
    const table = all(shape, 'a:tbl')[0];
    return table ? drawTable(table, frame, context) : '';
  }
  // A shape without a preset form counts as a rectangle. For a form not in `FORMS` only the texts
  // are drawn.
  const form = FORMS[at(shape, 'p:spPr', 'a:prstGeom')?.attributes.prst ?? 'rect'];
  const fill = form && colourOf(at(shape, 'p:spPr', 'a:solidFill'), context.colours);
  return (fill ? `<rect ${box} ${form(frame)} fill="${fill}"/>` : '') + drawTexts(shape, frame, context);
}

/**
 * Other elements are only searched for these, so that members of groups come out in document
 * order, later ones on top.
 */
const DRAWN = ['p:sp', 'p:pic', 'p:graphicFrame'];

/** A group comes and goes with all that is in it. */
const shownIn = (element: Element, hidden: Set<string>): Element[] =>
  element.children.flatMap((child) => {
    // Nothing below a hidden shape is visited, which takes a whole group away at once.
    if (SHAPES.includes(child.name) && hidden.has(idOf(child))) return [];
    return [...(DRAWN.includes(child.name) ? [child] : []), ...shownIn(child, hidden)];
  });

/** Slides with their texts, plain shapes and pictures where they stand, tables too, click by click. */
export function readSlides(file: OfficePackage): PageSet {
  const deckPath = 'ppt/presentation.xml';
  const deck = at(file.part(deckPath), 'p:presentation');
  const size = at(deck, 'p:sldSz')?.attributes;
  // Brings any slide to the same page width: 12192000 by 6858000 becomes 1280 by 720.
  const scale = WIDTH / Number(size?.cx ?? 12192000);
  const height = Math.round(Number(size?.cy ?? 6858000) * scale);
  const paths = file.relations(deckPath);
  const theme = Object.values(paths).find((path) => path.includes('theme/'));
  const colours = readColours(theme ? file.part(theme) : undefined);

  const slides = (at(deck, 'p:sldIdLst')?.children ?? []).flatMap((entry) => {
    const path = paths[entry.attributes['r:id'] ?? ''];
    const slide = path && file.part(path);
    // Slides left out here get no page, so page numbers count shown slides only.
    if (!slide || isHiddenSlide(slide)) return [];
    const relations = file.relations(path);
    const layout = Object.values(relations).find((target) => target.includes('slideLayouts/'));
    const master =
      layout && Object.values(file.relations(layout)).find((target) => target.includes('slideMasters/'));
    // What all states of a slide share; `hidden` and `pictures` are added anew for each state.
    const context: Omit<SlideContext, 'hidden' | 'pictures'> = {
      scale,
      colours,
      models: [layout, master].flatMap((model) => (model && file.part(model)) || []),
      // Relation ids hold only within one slide, so each slide looks up its own.
      pictureOf: (id) => file.picture(relations[id] ?? ''),
    };
    const ground = colourOf(
      all(slide, 'p:bgPr')[0]?.children.find(({ name }) => name === 'a:solidFill'),
      colours,
    );
    const drawWithout = (hidden: Set<string>) => {
      const pictures = new Set<string>();
      // Must run before the images are listed, as `drawShape` fills `pictures`.
      const shapes = shownIn(slide, hidden).map((shape) =>
        drawShape(shape, { ...context, hidden, pictures }),
      );
      const images = [...pictures].map(
        (id) =>
          `<image id="${escapeMarkup(id)}" width="1" height="1" preserveAspectRatio="none" href="${context.pictureOf(id)}"/>`,
      );
      return drawPage(WIDTH, height, `<defs>${images.join('')}</defs>${shapes.join('')}`, ground);
    };
    // Wrapped once more because `flatMap` removes one level: the result stays one list of states
    // per slide.
    return [hiddenByClicks(slide).map(drawWithout)];
  });
  if (slides.length === 0) throw new UnreadableDocument('empty');
  // The state before any click has the bare number: a second slide with two clicks gives "2",
  // "2_1" and "2_2".
  const files = slides.flatMap((pictures, page) =>
    pictures.map((picture, step) => ({ name: step ? `${page + 1}_${step}` : `${page + 1}`, picture })),
  );
  return { width: WIDTH, height, files };
}
