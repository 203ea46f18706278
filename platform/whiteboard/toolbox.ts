/*
 * Turns pointer input on the board into actions of the chosen tool. `PointerInput` asks for the
 * tool and the right to draw through callbacks, and the tool reaches the core, the surface and the
 * settings only through the `ToolHost` built in the constructor. An input keeps the board on which
 * it began until `finishInput`, which therefore has to run before the tool, the page or the right
 * to draw changes.
 */
import type { BoardCore } from './core';
import type { CursorImage, Surface } from './draw/surface';
import { Eraser } from './input/eraser';
import { Laser } from './input/laser';
import { Pen } from './input/pen';
import { PointerInput } from './input/pointer';
import { SelectTool } from './input/select';
import { ShapeTool } from './input/shapes';
import { TextTool } from './input/text';
import { clampScale, ToolType, type Tool, type ToolHost, type ToolNumber } from './input/tool';
import { ZoomTool } from './input/zoom';
import { GRID } from './wire';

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

const FRAME_MS = 15;

/** The current tool, its settings and the user's rights. */
export class Toolbox {
  /**
   * Change it through `enable`, which first ends a running input and then updates the cursor.
   */
  drawEnabled = true;
  /**
   * Owners whose elements the tools may change. Undefined means everybody's, an empty set
   * nobody's.
   */
  accessibleUsers?: Set<string>;
  /**
   * The host holds this very object, as it does `text`, so settings are changed in place and reach
   * the current tool too.
   */
  readonly brush = { thickness: 50, color: '#ff0000', hasArrow: false };
  readonly text = { size: 320, color: '#ff0000' };
  zoomStep = 25;
  /** Off: tools without a cursor image show the default arrow. */
  systemCursors = true;
  /** Cursor images by tool number; the zoom tool's second one has its system cursor as key. */
  private readonly cursors = new Map<number | string, CursorImage>();
  private number: ToolNumber = ToolType.pen;
  private tool: Tool;
  /** Board on which the current input began; its end is recorded there too. */
  private inputBoard?: string;
  private readonly input: PointerInput;
  private readonly host: ToolHost;

  constructor(
    private readonly core: BoardCore,
    private readonly surface: Surface,
    strokeInterval = FRAME_MS,
  ) {
    const { state } = core;
    // Evaluated for each action, so one input's records stay on its board even if another page is
    // shown meanwhile.
    const boardId = () => this.inputBoard ?? state.page().id;
    this.host = {
      state,
      surface,
      brush: this.brush,
      text: this.text,
      strokeInterval,
      // A getter, unlike `brush`: a number would be copied into the host and later changes missed.
      zoomStep: () => this.zoomStep,
      changeable: () => {
        const users = this.accessibleUsers;
        return state.drawings.visible(state.page().id).filter(({ owner }) => !users || users.has(owner));
      },
      newElementId: () => core.newElementId(),
      act: (action) => core.act(action, { boardId: boardId() }),
      tell: (action) => core.tell(action, boardId()),
      remember: (step) => core.remember(boardId(), step),
      setZoom: (scale, x, y, isShared) => this.setZoom(scale, x, y, isShared),
      showCursor: (cursor) => this.showCursor(cursor),
    };
    this.tool = TOOLS[this.number].make(this.host);
    this.input = new PointerInput(surface, {
      // Read at each use, because `choose` replaces the tool while the input object stays.
      tool: () => this.tool,
      mayDraw: () => this.drawEnabled,
      // `??=` keeps the first board when another press comes before the input is finished.
      onDown: () => (this.inputBoard ??= state.page().id),
    });
    this.showCursor();
  }

  get current(): number {
    return this.number;
  }

  enable(flag: boolean): void {
    // Runs while drawing is still allowed and `inputBoard` is still set.
    if (!flag) this.finishInput();
    this.drawEnabled = flag;
    this.showCursor();
  }

  choose(number: number): void {
    // Numbers without a tool are ignored, and the current tool and its input stay as they are.
    if (!Object.hasOwn(TOOLS, number)) return;
    this.finishInput();
    this.number = number as ToolNumber;
    this.tool = TOOLS[this.number].make(this.host);
    this.showCursor();
  }

  /** Finishes or cancels an unfinished input, before the page or the right to draw changes. */
  finishInput(): void {
    // `leave` may still record something, which needs `inputBoard`; clearing it first would send
    // that to the shown page.
    this.tool.leave?.();
    this.inputBoard = undefined;
  }

  /** Call it when others have changed the shown board. */
  follow(): void {
    this.tool.follow?.();
  }

  setCursor(tool: number | 'zoom-out', image: CursorImage): void {
    this.cursors.set(tool, image);
    this.showCursor();
  }

  showCursor(cursor = TOOLS[this.number].cursor): void {
    // The laser keeps its cursor without the right to draw; every other tool then shows the plain
    // arrow.
    const isIdle = !this.drawEnabled && this.number !== ToolType.laser;
    // A tool's usual cursor is looked up by tool number, a different one by its name: for the zoom
    // tool `zoom-in` uses the number and `zoom-out` the key `zoom-out`.
    const isUsual = cursor === TOOLS[this.number].cursor;
    const image = this.cursors.get(isUsual ? this.number : cursor);
    if (isIdle) this.surface.setCursor(undefined, 'default');
    else this.surface.setCursor(image, this.systemCursors ? cursor : 'default');
  }

  /** An unchanged zoom is not sent: callers set it again after every page turn. */
  setZoom(percent: number, x?: number, y?: number, isShared = true): void {
    if (!Number.isFinite(percent)) return;
    const page = this.core.state.page();
    const scale = clampScale(percent);
    // Takes a fraction of the board and returns grid units: 0.25, if not clamped at this scale,
    // becomes 2500.
    const centre = (wanted: number) => Math.round(this.surface.clampCentre(scale / 100, wanted) * GRID);
    const cx = centre(x ?? page.centreX);
    const cy = centre(y ?? page.centreY);
    // The page's centre is rounded to the grid as well, so that fractions finer than it don't
    // count as a change.
    const isSame =
      scale === page.scale &&
      cx === Math.round(page.centreX * GRID) &&
      cy === Math.round(page.centreY * GRID);
    // The end of a drag is always sent: only some of its steps were.
    if (!isSame || x !== undefined) this.core.act({ action: 301, scale, cx, cy }, { isShared });
  }

  destroy(): void {
    this.finishInput();
    this.input.destroy();
  }
}
