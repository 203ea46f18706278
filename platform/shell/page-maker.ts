import { randomBytes } from 'node:crypto';
import type { Bounds } from '@common/geometry';
import type { WindowOptions } from './contract';
import { DevToolsSession, type DevToolsPipe } from './devtools';
import { PAGE_ORIGIN, START_PATH, type PageServer } from './page-server';
import type { Targets } from './targets';
import type { BrowserWindow } from './window';

export interface PageMakerParts {
  pipe: DevToolsPipe;
  targets: Targets;
  server: PageServer;
  /** The window that the browser started with; it waits for the first page. */
  startSession: DevToolsSession;
  windows: ReadonlyMap<number, BrowserWindow>;
}

/** A page that stands empty until it has been prepared. */
export interface EmptyPage {
  session: DevToolsSession;
  /** By which the system's window can be found while it is empty. */
  title: string;
  load(): void;
}

export class PageMaker {
  /** Tells this client's windows from those of another one on the same desktop. */
  private readonly mark = randomBytes(4).toString('hex');
  private startSession: DevToolsSession | undefined;

  constructor(private readonly parts: PageMakerParts) {
    this.startSession = parts.startSession;
  }

  async make({ page, hiddenPage }: WindowOptions, contentId: number, place: Bounds): Promise<EmptyPage> {
    const { pipe, server } = this.parts;
    if (this.startSession && !hiddenPage) {
      const session = this.startSession;
      this.startSession = undefined;
      return { session, title: START_PATH, load: () => server.answerStart(page) };
    }
    const title = `about:blank#client-window-${this.mark}-${contentId}`;
    const targetId = hiddenPage ? await this.makeHidden() : await this.openWindow(title, place);
    const session = await DevToolsSession.attach(pipe, targetId);
    return { session, title, load: () => session.tell('Page.navigate', { url: `${PAGE_ORIGIN}/${page}` }) };
  }

  private async makeHidden(): Promise<string> {
    const options = { url: 'about:blank', hidden: true };
    return (await this.parts.pipe.send('Target.createTarget', options)).targetId;
  }

  /** Only a page can open a window without a browser's controls. */
  private async openWindow(address: string, { x, y, width, height }: Bounds): Promise<string> {
    const target = this.parts.targets.order(address);
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`;
    await this.openingPage().session.evaluate(`void open('${address}', '', '${features}')`, true);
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
