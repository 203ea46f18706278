import { randomBytes } from 'node:crypto';
import type { Bounds } from '@common/geometry';
import type { WindowOptions } from './contract';
import type { DesktopTool, ToolWindow } from './desktop-tool';
import { DevToolsSession, type DevToolsPipe } from './devtools';
import { PAGE_ORIGIN, type PageServer } from './page-server';
import type { Targets } from './targets';
import type { BrowserWindow } from './window';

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

/** A blank page; `load` navigates it once its session is configured. */
export interface EmptyPage {
  session: DevToolsSession;
  toolWindow: ToolWindow | undefined;
  load(): void;
}

export class PageMaker {
  private isStartTaken = false;

  constructor(private readonly parts: PageMakerParts) {}

  async make({ page, hiddenPage }: WindowOptions, place: Bounds): Promise<EmptyPage> {
    const { pipe, server, startSession, startToolWindow, tool } = this.parts;
    if (!this.isStartTaken && !hiddenPage) {
      this.isStartTaken = true;
      return { session: startSession, toolWindow: startToolWindow, load: () => server.start.answer(page) };
    }
    const goTo = (session: DevToolsSession) =>
      session.tell('Page.navigate', { url: `${PAGE_ORIGIN}/${page}` });
    if (hiddenPage) {
      const session = await DevToolsSession.attach(pipe, await this.makeHidden());
      return { session, toolWindow: undefined, load: () => goTo(session) };
    }
    const opener = this.openingPage();
    const entry = opener ? undefined : server.addEntry();
    const opened = entry ? this.openAlone(entry.address) : this.openFrom(opener!, place);
    const caught = tool?.catchWindow(server.mark, opened);
    const session = await DevToolsSession.attach(pipe, await opened);
    return {
      session,
      toolWindow: await caught,
      load: () => (entry ? entry.answer(page) : goTo(session)),
    };
  }

  private async makeHidden(): Promise<string> {
    const options = { url: 'about:blank', hidden: true };
    return (await this.parts.pipe.send('Target.createTarget', options)).targetId;
  }

  /** `window.open` in an existing page: the fastest way to a window without browser controls. */
  private async openFrom(page: BrowserWindow, { x, y, width, height }: Bounds): Promise<string> {
    const { server, targets } = this.parts;
    // A random address, so that no page can open the expected window itself.
    const address = `about:blank#${server.mark}-${randomBytes(16).toString('hex')}`;
    const target = targets.order(address);
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`;
    await page.session.runIsolated(`void open('${address}', '', '${features}')`);
    return target;
  }

  private async openAlone(address: string): Promise<string> {
    const target = this.parts.targets.order(address);
    await this.parts.openWindow(address);
    return target;
  }

  /** None when the only pages hang or have crashed. */
  private openingPage(): BrowserWindow | undefined {
    const able = [...this.parts.windows.values()].filter(
      (window) => !window.options.hiddenPage && !window.isGone && !window.isHanging,
    );
    return able.find((window) => !window.link.isWaiting) ?? able[0];
  }
}
