import type { Bounds } from '@common/geometry';
import type { WindowOptions } from './contract';
import type { DesktopTool, ToolWindow } from './desktop-tool';
import { DevToolsSession, type DevToolsPipe } from './browser/devtools';
import { PAGE_ORIGIN } from './browser/page-port';
import type { PageServer } from './page-server';
import type { Targets } from './browser/targets';
import type { BrowserWindow } from './window/window';

export interface PageMakerParts {
  pipe: DevToolsPipe;
  targets: Targets;
  server: PageServer;
  /** Session of the browser's first window, which is reused for the first page. */
  startSession: DevToolsSession;
  startToolWindow: ToolWindow | undefined;
  tool: DesktopTool | undefined;
  windows: ReadonlyMap<number, BrowserWindow>;
  openWindow(address: string): Promise<void>;
}

/** A page that has not begun; `load` lets it once its session is configured. */
interface EmptyPage {
  session: DevToolsSession;
  toolWindow: ToolWindow | undefined;
  load(): void;
}

export class PageMaker {
  private isStartTaken = false;

  constructor(private readonly parts: PageMakerParts) {}

  async make({ page, hiddenPage }: WindowOptions, place: () => Promise<Bounds>): Promise<EmptyPage> {
    const { pipe, server, startSession, startToolWindow, tool } = this.parts;
    if (!this.isStartTaken && !hiddenPage) {
      this.isStartTaken = true;
      return { session: startSession, toolWindow: startToolWindow, load: () => server.start.answer(page) };
    }
    if (hiddenPage) {
      const session = await DevToolsSession.attach(pipe, await this.makeHidden());
      const load = () => session.tell('Page.navigate', { url: `${PAGE_ORIGIN}/${page}` });
      return { session, toolWindow: undefined, load };
    }
    const entry = server.addEntry();
    const opener = this.openingPage();
    const opened = this.openAt(entry.address, opener, await place());
    const caught = tool?.catchWindow(server.mark, opened);
    const load = () => entry.answer(page);
    // The browser itself holds a window that a page opens; its session is answered only after the first request.
    if (opener) load();
    return { session: await opened, toolWindow: await caught, load };
  }

  private async makeHidden(): Promise<string> {
    const options = { url: 'about:blank', hidden: true };
    return (await this.parts.pipe.send('Target.createTarget', options)).targetId;
  }

  private async openAt(
    address: string,
    opener: BrowserWindow | undefined,
    { x, y, width, height }: Bounds,
  ): Promise<DevToolsSession> {
    const opened = this.parts.targets.order(address);
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`;
    // The fastest way to a window without browser controls.
    if (opener) await opener.session.runIsolated(`void open('${address}', '', '${features}')`);
    else await this.parts.openWindow(address);
    return opened;
  }

  /** None when the only pages hang or have crashed. */
  private openingPage(): BrowserWindow | undefined {
    const able = [...this.parts.windows.values()].filter(
      (window) => !window.options.hiddenPage && !window.isGone && !window.isHanging,
    );
    return able.find((window) => !window.link.isWaiting) ?? able[0];
  }
}
