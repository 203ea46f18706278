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
  /** The window that the browser started with; it waits for the first page. */
  startSession: DevToolsSession;
  startToolWindow: ToolWindow | undefined;
  tool: DesktopTool | undefined;
  windows: ReadonlyMap<number, BrowserWindow>;
}

/** A page that stands empty until it has been prepared. */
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
      return { session: startSession, toolWindow: startToolWindow, load: () => server.answerStart(page) };
    }
    const opened = hiddenPage ? this.makeHidden() : this.openWindow(place);
    const caught = hiddenPage ? undefined : tool?.catchWindow(server.mark, opened);
    const session = await DevToolsSession.attach(pipe, await opened);
    const load = () => session.tell('Page.navigate', { url: `${PAGE_ORIGIN}/${page}` });
    return { session, toolWindow: await caught, load };
  }

  private async makeHidden(): Promise<string> {
    const options = { url: 'about:blank', hidden: true };
    return (await this.parts.pipe.send('Target.createTarget', options)).targetId;
  }

  /** Only a page can open a window without a browser's controls. */
  private async openWindow({ x, y, width, height }: Bounds): Promise<string> {
    const { server, targets } = this.parts;
    // Nobody can guess it and open the ordered window first.
    const address = `about:blank#${server.mark}-${randomBytes(16).toString('hex')}`;
    const target = targets.order(address);
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`;
    await this.openingPage().session.runIsolated(`void open('${address}', '', '${features}')`);
    return target;
  }

  private openingPage(): BrowserWindow {
    const able = [...this.parts.windows.values()].filter(
      (window) => !window.options.hiddenPage && !window.isGone,
    );
    const page = able.find((window) => !window.link.isWaiting) ?? able[0];
    if (!page) throw new Error('No window is left that could open another');
    return page;
  }
}
