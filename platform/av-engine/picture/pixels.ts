/** A picture in memory that serves for one frame after the other: fresh memory would cost more than all effects. */
export class Pixels {
  readonly image: ImageData;
  /** One number a pixel, its red lowest. */
  readonly data: Uint32Array;

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.image = new ImageData(width, height);
    this.data = new Uint32Array(this.image.data.buffer);
  }
}

/** The given buffer as long as it has the right size, else a new one. */
export const fitting = (pixels: Pixels | undefined, width: number, height: number): Pixels =>
  pixels?.width === width && pixels.height === height ? pixels : new Pixels(width, height);

export const OPAQUE = 0xff000000;

/** Two colours in one number each, two channels at a time; `share` of 256 is the other's. */
export function mix(one: number, other: number, share: number): number {
  const rest = 256 - share;
  const even = (((one & 0xff00ff) * rest + (other & 0xff00ff) * share) >>> 8) & 0xff00ff;
  const odd = (((one >>> 8) & 0xff00ff) * rest + ((other >>> 8) & 0xff00ff) * share) & 0xff00ff00;
  return (even | odd) >>> 0;
}

/** A rough copy of a picture. Enlarged again it is blurred. */
export class SmallCopy {
  private width = 0;
  private height = 0;
  private data = new Uint32Array(0);
  /** The colours at the height that was asked for last: one more than there are columns, for the last one's sake. */
  private row = new Uint32Array(0);
  private rowHeight = -1;
  private line = new Uint32Array(0);

  constructor(private readonly factor: number) {}

  take({ width, height, data }: Pixels): void {
    const { factor } = this;
    this.rowHeight = -1;
    this.width = Math.ceil(width / factor);
    this.height = Math.ceil(height / factor);
    const size = this.width * this.height;
    if (this.data.length !== size) this.data = new Uint32Array(size);
    if (this.row.length !== this.width + 1) this.row = new Uint32Array(this.width + 1);
    const samples = factor < 8 ? 2 : 4;
    const step = factor / samples;
    for (let row = 0, at = 0; row < this.height; row++) {
      for (let column = 0; column < this.width; column++) {
        let [red, green, blue] = [0, 0, 0];
        for (let down = 0; down < samples; down++) {
          const y = Math.min(height - 1, Math.floor(row * factor + (down + 0.5) * step));
          for (let across = 0; across < samples; across++) {
            const x = Math.min(width - 1, Math.floor(column * factor + (across + 0.5) * step));
            const color = data[y * width + x]!;
            red += color & 255;
            green += (color >> 8) & 255;
            blue += (color >> 16) & 255;
          }
        }
        const count = samples * samples;
        this.data[at++] = (OPAQUE | ((blue / count) << 16) | ((green / count) << 8) | (red / count)) >>> 0;
      }
    }
  }

  /** A line of the picture that was taken, blurred; the next call writes over it. */
  lineAt(y: number, width: number): Uint32Array {
    if (this.line.length !== width) this.line = new Uint32Array(width);
    this.readRow(y);
    const { line, row } = this;
    const step = 256 / this.factor;
    for (let x = 0, place = step / 2 - 128; x < width; x++, place += step) {
      const at = place > 0 ? place | 0 : 0;
      line[x] = mix(row[at >> 8]!, row[(at >> 8) + 1]!, at & 255);
    }
    return line;
  }

  /** The colour at one place of it; quick along a line. */
  colorAt(x: number, y: number): number {
    if (y !== this.rowHeight) this.readRow(y);
    const place = Math.max(0, ((x + 0.5) / this.factor - 0.5) * 256) | 0;
    return mix(this.row[place >> 8]!, this.row[(place >> 8) + 1]!, place & 255);
  }

  private readRow(y: number): void {
    this.rowHeight = y;
    const place = Math.min(this.height - 1, Math.max(0, (y + 0.5) / this.factor - 0.5));
    const top = Math.floor(place) * this.width;
    const below = Math.min(this.height - 1, Math.floor(place) + 1) * this.width;
    const share = ((place % 1) * 256) | 0;
    const { row, data, width } = this;
    for (let column = 0; column < width; column++) {
      row[column] = mix(data[top + column]!, data[below + column]!, share);
    }
    row[width] = row[width - 1]!;
  }
}

/** Part of a picture; it may reach beyond its edges, where all is black. */
export interface Section {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Fills `target`, the input of a model, with red, green and blue of `columns` × `rows` places of a section. */
export function sample(
  { width, height, data }: Pixels,
  section: Section,
  [columns, rows]: readonly [number, number],
  target: Float32Array,
  toValue: (channel: number) => number,
): void {
  const values = Float32Array.from({ length: 256 }, (_, channel) => toValue(channel));
  const [across, down] = [section.width / columns, section.height / rows];
  for (let row = 0, to = 0; row < rows; row++) {
    const y = Math.floor(section.top + (row + 0.5) * down);
    for (let column = 0; column < columns; column++) {
      const x = Math.floor(section.left + (column + 0.5) * across);
      const isInside = x >= 0 && y >= 0 && x < width && y < height;
      const color = isInside ? data[y * width + x]! : 0;
      target[to++] = values[color & 255]!;
      target[to++] = values[(color >> 8) & 255]!;
      target[to++] = values[(color >> 16) & 255]!;
    }
  }
}
