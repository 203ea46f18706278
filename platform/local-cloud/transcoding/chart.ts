/*
 * Turns the XML of an office chart into SVG text. `readChart` takes the series, categories and
 * title from the values cached in the file, and `drawChart` fits them into the frame on one common
 * scale. Scatter charts count as lines; whatever is neither line nor scatter becomes columns.
 */
import { drawText, type Frame } from './drawing';
import { all, at, type Element } from './xml';

const COLOURS = ['#1472ff', '#ff9f40', '#2fa36b', '#e05d6f', '#7a5cf0', '#20a4b8'];
const LABEL = 0.035;

interface Series {
  name: string;
  values: number[];
}

const textOf = (element: Element | undefined) =>
  element ? all(element, 'a:t', 'c:v').reduce((text, part) => text + part.text, '') : '';

/** The cached cells of a series, each in its place; charts leave out empty ones. */
function cellsOf(source: Element | undefined): string[] {
  // Cells at 0 and 2 give three entries with "" in the middle: Array.from visits the gap, which
  // `map` would skip.
  const cells: string[] = [];
  for (const point of source ? all(source, 'c:pt') : []) cells[Number(point.attributes.idx)] = textOf(point);
  return Array.from(cells, (cell) => cell ?? '');
}

function readChart(chart: Element) {
  const rows = all(chart, 'c:ser');
  const series = rows.map((row): Series => ({
    name: textOf(at(row, 'c:tx')),
    values: cellsOf(at(row, 'c:val') ?? at(row, 'c:yVal')).map(Number),
  }));
  // The first series names the categories for all; scatter charts have x values in their place.
  const categories = cellsOf(rows[0] && (at(rows[0], 'c:cat') ?? at(rows[0], 'c:xVal')));
  const title = textOf(all(chart, 'c:title')[0]);
  return { title, series, categories, isLine: all(chart, 'c:lineChart', 'c:scatterChart').length > 0 };
}

/** Columns or lines with every value written on them, whatever kind of chart it was. */
export function drawChart(chart: Element, { x, y, width, height }: Frame): string {
  const { title, series, categories, isLine } = readChart(chart);
  const values = series.flatMap((row) => row.values).filter(Number.isFinite);
  const count = Math.max(...series.map((row) => row.values.length), 0);
  // Without values there is nothing to draw, and the divisions by `count` and the number of series
  // below would fail.
  if (count === 0) return '';
  const size = Math.max(10, height * LABEL);
  // Leaves room above for the title and value labels, and four text sizes below for names and
  // legend. With a title and a height of 400, the size is 14, so the marks lie between y + 70 and
  // y + 344.
  const [top, bottom] = [y + size * (title ? 5 : 3), y + height - size * 4];
  // Zero is always within the scale, because columns and the axis start from it.
  const [least, most] = [Math.min(0, ...values), Math.max(0, ...values)];
  // SVG counts downwards, hence the subtraction. From -5 to 15, zero stands a quarter of the way
  // up. If all values are zero, `|| 1` avoids 0 / 0.
  const heightOf = (value: number) => bottom - ((value - least) / (most - least || 1)) * (bottom - top);
  const step = width / count;
  // With a step of 200 and two series, a bar is 70 wide: they begin 30 and 100 into the step,
  // leaving 30 free on each side. A line's point falls in the middle, at 100.
  const bar = (step * 0.7) / (isLine ? 1 : series.length);
  const middle = { size, anchor: 'middle' as const };

  const marks = series.map(({ values }, row) => {
    const colour = COLOURS[row % COLOURS.length];
    const points = values.map((value, index) => {
      const left = x + step * (index + 0.15) + (isLine ? 0 : bar * row);
      return { value, left, centre: left + bar / 2, edge: heightOf(value) };
    });
    // A negative value hangs below the axis: the smaller y is the top, and the height must be
    // positive.
    const columns = points.map(
      ({ left, edge }) =>
        `<rect x="${left}" y="${Math.min(edge, heightOf(0))}" width="${bar * 0.94}" height="${Math.abs(edge - heightOf(0))}" fill="${colour}"/>`,
    );
    const line = `<polyline points="${points.map(({ centre, edge }) => `${centre},${edge}`).join(' ')}" fill="none" stroke="${colour}" stroke-width="${size / 6}"/>`;
    // Rounded to two decimals: 3.14159 is written as 3.14.
    const labels = points.map(({ value, centre, edge }) =>
      drawText(String(Math.round(value * 100) / 100), centre, edge - size * 0.4, middle),
    );
    return (isLine ? line : columns.join('')) + labels.join('');
  });
  const axis = `<path d="M${x} ${heightOf(0)}h${width}" stroke="#8a93a6"/>`;
  const names = categories.map((name, index) =>
    drawText(name, x + step * (index + 0.5), bottom + size * 1.5, middle),
  );
  // Shares the width evenly among the series and picks colours by the same rule as the marks, so
  // the two have to change together.
  const legend = series.map(({ name }, row) =>
    drawText(name, x + (width * (row + 0.5)) / series.length, bottom + size * 3.2, {
      ...middle,
      colour: COLOURS[row % COLOURS.length],
      bold: true,
    }),
  );
  const heading =
    title && drawText(title, x + width / 2, y + size * 1.8, { ...middle, size: size * 1.4, bold: true });
  return heading + marks.join('') + axis + names.join('') + legend.join('');
}
