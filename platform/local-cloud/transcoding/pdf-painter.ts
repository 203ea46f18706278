/*
 * Turns the operator list of a PDF page into SVG markup. Each operation is passed by name to its
 * handler, which changes the graphics state or appends elements to the parts; the finished markup
 * puts these behind the definitions that they refer to. Clip paths and letter shapes become such
 * definitions, used by id. A letter with operators of its own is drawn by a second painter that
 * shares definitions and known letters with the first. Operations build on the state that earlier
 * ones left, so they have to run in order.
 */
import { IDENTITY, multiply, pathText, short, transform, type Matrix } from './pdf-geometry';
import { imagePng, maskPng } from './pdf-images';

/** Draws the operators of a PDF page as markup: outlines of letters, areas, lines and pictures. */

type Handler = (...values: any[]) => void | Promise<void>;

export interface OperatorList {
  fnArray: number[];
  argsArray: (any[] | null)[];
}

export interface PageObjects {
  get(id: string): Promise<any>;
  /** Operator names by code. */
  operators: Record<number, string>;
}

interface State {
  matrix: Matrix;
  fill: string;
  stroke: string;
  fillOpacity: number;
  strokeOpacity: number;
  lineWidth: number;
  /**
   * Id of the clip path in force; empty when nothing is clipped.
   */
  clip: string;
  font?: any;
  fontSize: number;
  letterSpace: number;
  wordSpace: number;
  stretch: number;
  rise: number;
  leading: number;
  isInvisible: boolean;
}

export class PdfPainter {
  readonly parts: string[] = [];
  /**
   * Shared with the painters of single letters, so that ids stay unique within the page.
   */
  private readonly definitions: string[];
  /**
   * Ids by font and letter. An empty id marks a letter without an outline, which is then not
   * looked up again.
   */
  private readonly glyphs: Map<string, string>;
  private state: State;
  private readonly stack: State[] = [];
  /**
   * The fill rule of a clip that was announced; it takes effect with the next path, after that
   * path is drawn.
   */
  private pendingClip = '';
  /**
   * Both text matrices are kept outside the state, so save and restore leave them alone.
   */
  private textMatrix = IDENTITY;
  private lineMatrix = IDENTITY;

  constructor(
    private readonly objects: PageObjects,
    matrix: Matrix,
    shared?: PdfPainter,
  ) {
    this.definitions = shared?.definitions ?? [];
    this.glyphs = shared?.glyphs ?? new Map();
    // A letter that is drawn by operators of its own takes the colour of its text.
    const colour = shared ? '' : '#000';
    this.state = {
      ...{ matrix, fill: colour, stroke: colour, fillOpacity: 1, strokeOpacity: 1, lineWidth: 1, clip: '' },
      ...{ fontSize: 0, letterSpace: 0, wordSpace: 0, stretch: 1, rise: 0, leading: 0, isInvisible: false },
    };
  }

  markup(): string {
    return `<defs>${this.definitions.join('')}</defs>${this.parts.join('')}`;
  }

  async run({ fnArray, argsArray }: OperatorList): Promise<void> {
    // Each handler is awaited, because loading a font or picture must end before the next
    // operation uses it. Operators without a handler are skipped.
    for (const [index, code] of fnArray.entries()) {
      await this.handlers[this.objects.operators[code]!]?.(...(argsArray[index] ?? []));
    }
  }

  private define(markup: (id: string) => string): string {
    // The id is the place in the list, and the entry is pushed only after its markup is built. The
    // callback must therefore not define anything itself, or two entries would get the same id.
    const id = `d${this.definitions.length}`;
    this.definitions.push(markup(id));
    return id;
  }

  private add(element: string, attributes: string): void {
    const clip = this.state.clip && ` clip-path="url(#${this.state.clip})"`;
    const drawn = `<${element} ${attributes}/>`;
    // The clip goes on a group around the element. On the element itself it would be moved by the
    // element's own transform, though the clip path already carries its matrix.
    this.parts.push(clip ? `<g${clip}>${drawn}</g>` : drawn);
  }

  private fillStyle(): string {
    const { fill, fillOpacity } = this.state;
    // An empty fill writes no attribute, so a letter's shape inherits the colour of the element
    // that uses it.
    return (fill && ` fill="${fill}"`) + (fillOpacity < 1 ? ` fill-opacity="${short(fillOpacity)}"` : '');
  }

  private drawPath(operator: string, data: ArrayLike<number> | undefined): void {
    const path = pathText(data);
    const { matrix, stroke, strokeOpacity, lineWidth, clip } = this.state;
    if (path && operator !== 'endPath') {
      // The operator's name decides: eoFillStroke is filled by the even-odd rule and also stroked.
      const isFilled = /fill/i.test(operator);
      const rule = /eo/i.test(operator) ? ' fill-rule="evenodd"' : '';
      const line = /stroke/i.test(operator)
        ? ` stroke="${stroke || 'currentColor'}" stroke-width="${short(lineWidth)}" stroke-opacity="${short(strokeOpacity)}"`
        : '';
      this.add(
        'path',
        `d="${path}" ${transform(matrix)}${isFilled ? this.fillStyle() : ' fill="none"'}${rule}${line}`,
      );
    }
    if (this.pendingClip) {
      // The new clip path is itself clipped by the one before, so nested clips intersect. It
      // replaces the id in the current state only, and restore brings back the outer one.
      const outer = clip && ` clip-path="url(#${clip})"`;
      const rule = this.pendingClip;
      this.state.clip = this.define(
        (id) =>
          `<clipPath id="${id}"${outer}><path d="${path}" ${transform(matrix)} clip-rule="${rule}"/></clipPath>`,
      );
      this.pendingClip = '';
    }
  }

  private async glyphId(glyph: any): Promise<string> {
    const { font } = this.state;
    const key = `${font.loadedName} ${glyph.operatorListId ?? glyph.fontChar}`;
    const known = this.glyphs.get(key);
    if (known !== undefined) return known;
    let id = '';
    if (font.isType3Font) {
      // Starts from the font's matrix, which brings the drawing to the same unit size as ordinary
      // outlines. The new painter has its own state and parts, so only its finished group reaches
      // this page.
      const painter = new PdfPainter(this.objects, font.fontMatrix, this);
      const operators = font.charProcOperatorList?.[glyph.operatorListId];
      if (operators) await painter.run(operators);
      id = this.define((name) => `<g id="${name}">${painter.parts.join('')}</g>`);
    } else {
      const path = await this.objects.get(`${font.loadedName}_path_${glyph.fontChar}`).catch(() => '');
      if (path) {
        // Shortens only numbers with a decimal point: 0.123456 becomes 0.1235, whole numbers stay.
        const text = String(path).replace(/-?\d+\.\d+/g, (number) => short(Number(number)));
        id = this.define((name) => `<path id="${name}" d="${text}"/>`);
      }
    }
    this.glyphs.set(key, id);
    return id;
  }

  private async showText(glyphs: any[]): Promise<void> {
    const { font, fontSize, letterSpace, wordSpace, stretch, rise, isInvisible } = this.state;
    if (!font) return;
    let x = 0;
    for (const glyph of glyphs) {
      if (typeof glyph === 'number') {
        // Numbers between letters are shifts in thousandths of the font size, taken away from the
        // position: -200 at size 10 moves on by 2.
        x -= (glyph * fontSize * stretch) / 1000;
        continue;
      }
      // Blank and invisible letters draw nothing but still advance the position below.
      const id = isInvisible || !glyph.unicode?.trim() ? '' : await this.glyphId(glyph);
      if (id) {
        // From the inside out: the letter is scaled to the font size and moved to its place in the
        // run, then the text matrix applies, and the page's matrix last.
        const place = multiply(this.textMatrix, [fontSize * stretch, 0, 0, fontSize, x, rise]);
        this.add('use', `href="#${id}" ${transform(multiply(this.state.matrix, place))}${this.fillStyle()}`);
      }
      // Widths are in the font's own units: 500 at a scale of 0.001 and size 12 makes 6. With a
      // letter space of 1 and a stretch of 0.5 the position moves on by 3.5.
      const width = glyph.width * Math.abs(font.fontMatrix?.[0] ?? 0.001) * fontSize;
      x += (width + letterSpace + (glyph.isSpace ? wordSpace : 0)) * stretch;
    }
    // Only the text matrix moves on; the line matrix keeps the start of the line, from which the
    // next one is counted.
    this.textMatrix = multiply(this.textMatrix, [1, 0, 0, 1, x, 0]);
  }

  private moveLine(x: number, y: number): void {
    this.lineMatrix = multiply(this.lineMatrix, [1, 0, 0, 1, x, y]);
    this.textMatrix = this.lineMatrix;
  }

  private async drawImage(image: any): Promise<void> {
    if (image?.data) this.placeImage(await imagePng(image));
  }

  private async drawMask(image: any): Promise<void> {
    // The data may be the id of a stored mask in place of its bytes.
    const mask = typeof image?.data === 'string' ? await this.objects.get(image.data) : image;
    if (mask?.data) this.placeImage(await maskPng(mask, this.state.fill));
  }

  private placeImage(png: Buffer): void {
    // A PDF picture fills the unit square with its top at y = 1, while SVG counts down from the
    // top. The matrix turns y into 1 - y, or pictures would stand on their heads.
    const place = transform(multiply(this.state.matrix, [1, 0, 0, -1, 0, 1]));
    const href = `data:image/png;base64,${png.toString('base64')}`;
    this.add('image', `width="1" height="1" preserveAspectRatio="none" ${place} href="${href}"`);
  }

  /**
   * A shallow copy is enough, since handlers replace the matrix and never change it in place.
   */
  private readonly save = () => void this.stack.push({ ...this.state });
  /**
   * A restore without a matching save keeps the current state.
   */
  private readonly restore = () => void (this.state = this.stack.pop() ?? this.state);
  private readonly concat = (matrix: Matrix) =>
    void (this.state.matrix = multiply(this.state.matrix, matrix));

  /**
   * Has to stay below save and restore: fields are set in order, and the entries read those two at
   * once.
   */
  private readonly handlers: Record<string, Handler> = {
    save: this.save,
    restore: this.restore,
    transform: (...matrix: Matrix) => this.concat(matrix),
    beginGroup: this.save,
    endGroup: this.restore,
    paintFormXObjectBegin: (matrix: Matrix | null) => {
      this.save();
      if (matrix) this.concat(matrix);
    },
    paintFormXObjectEnd: this.restore,
    setLineWidth: (width: number) => void (this.state.lineWidth = width),
    setFillRGBColor: (colour: string) => void (this.state.fill = colour),
    setStrokeRGBColor: (colour: string) => void (this.state.stroke = colour),
    // Colour runs are drawn in their middle colour, patterns in a quiet one.
    setFillColorN: async (kind: string, id: string) => {
      // Of three stops the second is taken; its entry 1 is the colour.
      const stops = kind === 'Shading' ? (await this.objects.get(id))?.[3] : undefined;
      this.state.fill = stops?.[Math.floor(stops.length / 2)]?.[1] ?? '#c9d3e6';
    },
    setGState: (entries: [string, any][]) => {
      for (const [name, value] of entries) {
        if (name === 'ca') this.state.fillOpacity = value;
        if (name === 'CA') this.state.strokeOpacity = value;
        if (name === 'LW') this.state.lineWidth = value;
      }
    },
    clip: () => void (this.pendingClip = 'nonzero'),
    eoClip: () => void (this.pendingClip = 'evenodd'),
    // An operator without a name counts as endPath: nothing is drawn, but a pending clip is still
    // applied.
    constructPath: (operator: number, [data]: [ArrayLike<number>]) =>
      this.drawPath(this.objects.operators[operator] ?? 'endPath', data),
    beginText: () => void (this.textMatrix = this.lineMatrix = IDENTITY),
    setFont: async (name: string, size: number) => {
      this.state.font = await this.objects.get(name);
      this.state.fontSize = size;
    },
    // Copied by index into a plain array, because the argument need not be iterable, as multiply
    // requires.
    setTextMatrix: (matrix: ArrayLike<number>) =>
      void (this.textMatrix = this.lineMatrix = Array.from({ length: 6 }, (_, index) => matrix[index]!)),
    moveText: (x: number, y: number) => this.moveLine(x, y),
    // Stored as the vertical step of nextLine: a leading of 14 becomes -14, which is downwards in
    // PDF coordinates. setLeadingMoveText gets that step directly and keeps its sign.
    setLeading: (leading: number) => void (this.state.leading = -leading),
    setLeadingMoveText: (x: number, y: number) => {
      this.state.leading = y;
      this.moveLine(x, y);
    },
    nextLine: () => this.moveLine(0, this.state.leading),
    setCharSpacing: (space: number) => void (this.state.letterSpace = space),
    setWordSpacing: (space: number) => void (this.state.wordSpace = space),
    setHScale: (percent: number) => void (this.state.stretch = percent / 100),
    setTextRise: (rise: number) => void (this.state.rise = rise),
    setTextRenderingMode: (mode: number) => void (this.state.isInvisible = mode === 3),
    showText: (glyphs: any[]) => this.showText(glyphs),
    paintImageXObject: async (id: string) => this.drawImage(await this.objects.get(id)),
    paintInlineImageXObject: (image: any) => this.drawImage(image),
    paintImageMaskXObject: (image: any) => this.drawMask(image),
  };
}
