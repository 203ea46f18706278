import type { BoardCore } from './core';
import type { CursorImage, Surface } from './draw/surface';
import { Eraser } from './input/eraser';
import { Laser } from './input/laser';
import { Pen } from './input/pen';
import { PointerInput } from './input/pointer';
import { SelectTool } from './input/select';
import { ShapeTool } from './input/shapes';
import { TextTool } from './input/text';
import { ToolType, type Tool, type ToolHost, type ToolNumber } from './input/tool';
import { ZoomTool } from './input/zoom';

const TOOLS: Record<ToolNumber, { cursor: string; make(host: ToolHost): Tool }> = {
  [ToolType.pen]: { cursor: 'crosshair', make: (host) => new Pen(host) },
  [ToolType.eraser]: { cursor: 'cell', make: (host) => new Eraser(host) },
  [ToolType.laser]: { cursor: 'crosshair', make: (host) => new Laser(host) },
  [ToolType.line]: { cursor: 'crosshair', make: (host) => new ShapeTool(host, ToolType.line) },
  [ToolType.oval]: { cursor: 'crosshair', make: (host) => new ShapeTool(host, ToolType.oval) },
  [ToolType.rectangle]: { cursor: 'crosshair', make: (host) => new ShapeTool(host, ToolType.rectangle) },
  [ToolType.pointSelect]: { cursor: 'default', make: (host) => new SelectTool(host, false) },
  [ToolType.select]: { cursor: 'default', make: (host) => new SelectTool(host, true) },
  [ToolType.text]: { cursor: 'text', make: (host) => new TextTool(host) },
  [ToolType.zoom]: { cursor: 'zoom-in', make: (host) => new ZoomTool(host) },
};

const SMALLEST_SCALE = 100;
const LARGEST_SCALE = 300;

/** The tool in the user's hand, its settings and rights. */
export class Toolbox {
  drawEnabled = true;
  accessibleUsers?: Set<string>;
  readonly brush = { thickness: 50, color: '#ff0000' };
  readonly text = { size: 320, color: '#ff0000' };
  lineArrow = false;
  zoomStep = 25;
  private readonly cursors = new Map<number, CursorImage>();
  private number: ToolNumber = ToolType.pen;
  private tool: Tool;
  private readonly input: PointerInput;
  private readonly host: ToolHost;

  constructor(
    private readonly core: BoardCore,
    private readonly surface: Surface,
    userId: string,
  ) {
    // eslint-disable-next-line @typescript-eslint/no-this-alias -- settings are read at each use
    const toolbox = this;
    this.host = {
      state: core.state,
      surface,
      userId,
      brush: this.brush,
      text: this.text,
      get lineArrow() {
        return toolbox.lineArrow;
      },
      get zoomStep() {
        return toolbox.zoomStep;
      },
      page: () => core.state.page(),
      mayChange: ({ owner }) => !this.accessibleUsers || this.accessibleUsers.has(owner),
      newElementId: () => core.newElementId(),
      act: (action) => core.act(action),
      tell: (action) => core.tell(action),
      remember: (step) => core.remember(step),
      setZoom: (scale, x, y) => this.setZoom(scale, x, y),
    };
    this.tool = TOOLS[this.number].make(this.host);
    this.input = new PointerInput(surface, {
      tool: () => this.tool,
      mayDraw: () => this.drawEnabled,
    });
    this.showCursor();
  }

  get current(): number {
    return this.number;
  }

  choose(number: number): void {
    if (!(number in TOOLS)) return;
    this.putDown();
    this.number = number as ToolNumber;
    this.tool = TOOLS[this.number].make(this.host);
    this.showCursor();
  }

  /** Ends what is under way: another page comes, or the right to draw goes. */
  putDown(): void {
    this.tool.leave?.();
  }

  setCursor(number: number, image: CursorImage): void {
    this.cursors.set(number, image);
    this.showCursor();
  }

  showCursor(): void {
    const idle = !this.drawEnabled && this.number !== ToolType.laser;
    if (idle) this.surface.setCursor(undefined, 'default');
    else this.surface.setCursor(this.cursors.get(this.number), TOOLS[this.number].cursor);
  }

  /** A value that stays the same is not told: callers set it again after every page turn. */
  setZoom(percent: number, x?: number, y?: number): void {
    const page = this.core.state.page();
    const scale = Math.round(Math.min(LARGEST_SCALE, Math.max(SMALLEST_SCALE, percent)));
    const centreX = this.surface.clampCentre(scale / 100, x ?? page.centreX);
    const centreY = this.surface.clampCentre(scale / 100, y ?? page.centreY);
    const cx = Math.round(centreX * 10_000);
    const cy = Math.round(centreY * 10_000);
    const isSame =
      scale === page.scale &&
      cx === Math.round(page.centreX * 10_000) &&
      cy === Math.round(page.centreY * 10_000);
    if (!isSame) this.core.act({ action: 301, scale, cx, cy });
  }

  destroy(): void {
    this.putDown();
    this.input.destroy();
  }
}
