import type { Bounds } from '@common/geometry';
import type { ShellAbilities } from '@common/shell-page';
import type { ShellPolicy, WindowOptions } from './contract';
import type { ToolWindow } from './desktop-tool';
import type { DevToolsSession } from './browser/devtools';
import type { Displays } from './screen/displays';
import type { MessageHub } from './hub';
import { OutsideFrame } from './window/outside-frame';
import { inBackground } from './in-background';
import { PageLink } from './window/page-link';
import { PageMaker, type PageMakerParts } from './page-maker';
import { PageLock } from './window/page-lock';
import { PAGE_ORIGIN } from './browser/page-port';
import { BrowserWindow } from './window/window';
import { PAGE_TO_MAIN, type PageReport, type PageSettings } from './wire';

const DEFAULT_SIZE = { width: 800, height: 600 };

/** Windows cannot be transparent: of "#aarrggbb" the colour alone counts. */
function opaqueColor(text: string): number {
  const color = /^#(?:..)?([\da-f]{6})$/i.exec(text)?.[1] ?? 'ffffff';
  return Number.parseInt(color, 16);
}

interface OpenerParts extends PageMakerParts {
  displays: Displays;
  /** Settles once the displays are known. */
  prepared: Promise<unknown>;
  hub: MessageHub;
  policy: ShellPolicy;
  pageScript: string;
  fileKey: string;
  onReport(window: BrowserWindow, report: PageReport): void;
}

/** Makes windows and prepares them before their page's first script. */
export class WindowOpener {
  private readonly pages: PageMaker;

  constructor(private readonly parts: OpenerParts) {
    this.pages = new PageMaker(parts);
  }

  async open(options: WindowOptions, contentId: number): Promise<BrowserWindow> {
    const { pipe, hub, policy, onReport } = this.parts;
    const place = async () => {
      await this.parts.prepared;
      return this.placeOf(options);
    };
    const { session, toolWindow: tool, load } = await this.pages.make(options, place);

    const link: PageLink = new PageLink(session, {
      message: (head, valuesText) => hub.message(window, head, valuesText),
      report(report) {
        if (report.kind !== 'leave') return onReport(window, report);
        inBackground(window.closing.withoutQuestion(() => lock.leaveTo(report.address)));
      },
    });
    const outsideFrame = new OutsideFrame(pipe, session, options, (address) =>
      window.emit('frame-loaded', address),
    );
    const window = new BrowserWindow(contentId, options, {
      pipe,
      session,
      link,
      tool,
      outsideFrame,
      displays: this.parts.displays,
    });
    const lock = new PageLock(session, options.page, policy);
    session.listen((method, params) => {
      if (method === 'Runtime.bindingCalled' && params.name === PAGE_TO_MAIN) link.receive(params.payload);
      if (method === 'Page.javascriptDialogOpening') inBackground(window.answerDialog(params.type));
      lock.handle(method, params);
      window.screencast.handle(method, params);
      outsideFrame.handle(method, params);
    });
    const isSeen = !options.hiddenPage;
    const prepared = Promise.all([
      this.prepare(session, options, tool),
      isSeen && window.frame.measure(session),
      isSeen && this.dress(window, tool),
    ]);
    // A window that was held answers only now, and follows these commands before it loads its page.
    session.tell('Runtime.runIfWaitingForDebugger');
    // The browser passes commands and documents on in their order: once it has read these, the page may follow.
    const passedOn = isSeen ? pipe.send('Browser.getVersion') : prepared;
    await Promise.race([passedOn, prepared]);
    load();
    await prepared;
    if (isSeen) this.place(window, tool, await place());
    setImmediate(() => link.open());
    return window;
  }

  /** Sizes of the page's area; frames come on top. */
  private placeOf({ x, y, parent, ...options }: WindowOptions): Bounds {
    const { width = DEFAULT_SIZE.width, height = DEFAULT_SIZE.height } = options;
    if (x !== undefined && y !== undefined) return { x, y, width, height };
    const { displays } = this.parts;
    // A question stands where its user looks.
    const { workArea } = parent ? displays.around(parent.getBounds()) : displays.primary;
    // Limit to the work area, so that controls at the window's edges stay reachable.
    const fitting = { width: Math.min(width, workArea.width), height: Math.min(height, workArea.height) };
    // Windows of a fixed size are scaled as a whole.
    const size = options.resizable === false ? { width, height } : fitting;
    return {
      x: x ?? workArea.x + Math.round((workArea.width - fitting.width) / 2),
      y: y ?? workArea.y + Math.round((workArea.height - fitting.height) / 2),
      ...size,
    };
  }

  /** Configures the session; a page that is loaded before starts without its script. */
  private async prepare(
    session: DevToolsSession,
    { title, icon = '', backgroundColor = '' }: WindowOptions,
    tool: ToolWindow | undefined,
  ): Promise<void> {
    const { pageScript, fileKey } = this.parts;
    const can: ShellAbilities = {
      frameless: tool !== undefined,
      hide: tool !== undefined,
      onTop: tool?.isManaged === true,
      globalKeys: false,
      sourceList: false,
    };
    const settings: PageSettings = { can, origin: PAGE_ORIGIN, fileKey, title, icon };
    session.tell('Page.enable');
    session.tell('Runtime.enable');
    session.tell('Runtime.addBinding', { name: PAGE_TO_MAIN });
    const color = opaqueColor(backgroundColor);
    session.tell('Emulation.setDefaultBackgroundColorOverride', {
      color: { r: color >> 16, g: (color >> 8) & 255, b: color & 255 },
    });
    tool?.setBackground(color);
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(function (shellSettings) {${pageScript}\n})(${JSON.stringify(settings)})`,
    });
  }

  private async dress(window: BrowserWindow, tool: ToolWindow | undefined): Promise<void> {
    const { options } = window;
    if (tool || options.show === false) window.startHidden();
    if (tool && options.frame === false) await tool.removeFrame();
    if (options.overlay) {
      if (tool) await tool.makeOverlay();
      else inBackground(window.setFullScreen(true));
    }
    if (options.parent) inBackground(window.setParent(options.parent));
    if (options.alwaysOnTop) inBackground(window.setAlwaysOnTop(true));
  }

  /** Begins the window's queue of operations, so that those of its opener come later. */
  private place(window: BrowserWindow, tool: ToolWindow | undefined, place: Bounds): void {
    const { options, frame } = window;
    const { border } = frame;
    const isPageSize = options.useContentSize || options.frame === false;
    inBackground(
      window.setBounds({
        x: place.x,
        y: place.y,
        width: place.width + (isPageSize ? border.width : 0),
        height: place.height + (isPageSize ? border.height : 0),
      }),
    );
    if (tool && options.show !== false) inBackground(window.show());
  }
}
