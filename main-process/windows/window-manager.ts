import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { WindowAbove } from '@common/channels';
import { PAGE_NAMES, SubWindowTable, type PageName, type SubWindowName } from '@common/pages';
import type { ShellWindow, WindowOptions } from '@platform/shell/contract';
import type { Core } from '../core';
import { staticFilePath } from '../files/folders';
import { PAGES } from './page-table';
import { NEIGHBOUR_NAMES, WindowPlaces } from './window-places';

export const BIG_CLASS_CHILDREN: SubWindowName[] = Object.values(SubWindowTable).map(({ name }) => name);

/** A window that is being moved tells of each step. */
const REST_MS = 50;
const PLACE_EVENTS = ['show', 'hide', 'move', 'resize', 'closed'] as const;

/** Read from the window's options: its first messages may arrive before it is registered. */
export function pageOf(window: ShellWindow): PageName | undefined {
  return PAGE_NAMES.find((page) => basename(window.options.page) === `${page}.html`);
}

/** First `ready` event only: a reload must not show a hidden window again. */
const firstReady = (window: ShellWindow) => new Promise<void>((ready) => window.on('ready', ready));

interface WindowEvents {
  opened: [page: PageName, window: ShellWindow];
  closed: [page: PageName];
  /** The page's process has gone. */
  gone: [page: PageName, reason: string];
}

/** One window at most for each page of the table. */
export class WindowManager extends EventEmitter<WindowEvents> {
  private readonly slots = new Map<PageName, ShellWindow>();
  /** Pages whose window is being opened, so that a second request does not open another one. */
  private readonly opening = new Set<PageName>();
  readonly places: WindowPlaces;
  private rest: NodeJS.Timeout | undefined;
  /** The class's page shows something for which discussion and members' list leave it no room. */
  private isRoomWanted = false;
  /** Those that come back when it needs the room no longer. */
  private readonly away = new Set<PageName>();

  constructor(private readonly core: Core) {
    super();
    this.places = new WindowPlaces(core, (page) => this.get(page));
  }

  get(page: PageName): ShellWindow | undefined {
    return this.slots.get(page);
  }

  focused(): ShellWindow | undefined {
    return [...this.slots.values()].find((window) => window.isFocused());
  }

  isFree(page: PageName): boolean {
    return !this.slots.has(page) && !this.opening.has(page);
  }

  /** A page that never gets a window keeps nothing alive. */
  isEmpty(): boolean {
    return this.opening.size === 0 && [...this.slots.values()].every(({ options }) => options.hiddenPage);
  }

  /** Sends to a window by name; nobody hears it when it is not open. */
  send(page: PageName, channel: string, ...values: unknown[]): void {
    this.get(page)?.send(channel, ...values);
  }

  /** Opens a page's window in its free slot; the caller shows it. */
  async open(page: PageName, own: Partial<WindowOptions> = {}): Promise<ShellWindow | undefined> {
    if (!this.isFree(page)) return undefined;
    this.opening.add(page);
    try {
      const window = await this.openBeside(page, own);
      if (window) this.register(page, window);
      return window;
    } finally {
      this.opening.delete(page);
    }
  }

  /**
   * Without the page's slot: some pages have a window on each display. It is hidden until the caller shows
   * it.
   */
  async openBeside(page: PageName, own: Partial<WindowOptions>): Promise<ShellWindow | undefined> {
    // Chinese pages stand at the top.
    const file = this.core.store.getData('language').language === 'en' ? `en/${page}.html` : `${page}.html`;
    if (!existsSync(join(this.core.pagesFolder, file))) {
      this.core.print('warn', `This build has no page ${page}`);
      return undefined;
    }
    const { title, windowConfig } = PAGES[page];
    const icon = staticFilePath(this.core.programFolder, 'bigClass.png');
    return await this.core.shell.openWindow({
      ...windowConfig,
      title,
      icon,
      page: file,
      show: false,
      ...own,
    });
  }

  async createWindow(page: PageName, from?: unknown): Promise<void> {
    const window = await this.open(page);
    if (!window) return;
    const entry = PAGES[page];
    if (entry.whiteScreenOptimize) await firstReady(window);
    if (entry.maximize) await window.maximize();
    if (!entry.hide) await window.show();
    // A room that has closed meanwhile has already brought the entrance back.
    if (window.isDestroyed()) return;
    if (from === 'entrance' && page !== 'entrance') await this.get('entrance')?.hide();
  }

  /** A child of its page's parent window; `placement` also asks to show it. */
  async createSubWindow(page: PageName, placement?: unknown): Promise<void> {
    const entry = PAGES[page];
    const parent = entry.parent && this.get(entry.parent);
    if (!parent) return;
    // The class's page was loaded anew and doesn't know of it.
    if (entry.parent === 'bigClass' && this.get(page)) {
      parent.send('bigClassSubWinCreated', page);
      this.tellRoom();
    }
    if (!this.isFree(page)) return;
    if (entry.parent === 'bigClass' && parent.isMinimized()) await parent.restore();
    const place = entry.parent === 'bigClass' ? this.places.firstPlace(page, parent) : undefined;
    const window = await this.open(page, { parent, ...place });
    if (!window) return;
    const ready = firstReady(window);
    // The room may have closed meanwhile.
    if (parent.isDestroyed()) return await window.destroy();

    if (entry.parent !== 'bigClass') {
      if (!entry.hide) await window.show();
      return;
    }
    this.core.print('info', `创建 bigClass 子窗口：${page}`);
    parent.send('bigClassSubWinCreated', page);
    const isKeptHidden = Object.values(SubWindowTable).some(
      (row) => row.name === page && row.isCreatedNotShow,
    );
    if (isKeptHidden && typeof placement === 'object' && placement) {
      await this.places.placeSubWindow(page, placement);
    }
    if (isKeptHidden && !placement) return;
    await ready;
    await window.show();
  }

  /** Whether its user has opened it, also while it is away. */
  isOpen(page: PageName): boolean {
    return this.away.has(page) || Boolean(this.get(page)?.isVisible());
  }

  /** Shows or hides a sub-window of the class; one that has to leave room waits. */
  async display(page: PageName, isShown: boolean): Promise<void> {
    const isWaiting = isShown && this.isRoomWanted && NEIGHBOUR_NAMES.includes(page);
    if (isWaiting) this.away.add(page);
    else this.away.delete(page);
    await (isShown && !isWaiting ? this.get(page)?.show() : this.get(page)?.hide());
  }

  async makeRoom(isWanted: boolean): Promise<void> {
    this.isRoomWanted = isWanted;
    if (!isWanted) return await this.bringBack();
    const pages = NEIGHBOUR_NAMES.filter((page) => this.isOpen(page));
    pages.forEach((page) => this.away.add(page));
    await Promise.all(pages.map((page) => this.get(page)?.hide()));
  }

  /** With the class: alone they would stand over other programs. */
  private async bringBack(): Promise<void> {
    const pages = [...this.away];
    if (this.isRoomWanted || this.get('bigClass')?.isMinimized()) return;
    await Promise.all(pages.map((page) => this.get(page)?.showInactive()));
    // The room may be wanted again.
    if (this.isRoomWanted) return;
    pages.forEach((page) => this.away.delete(page));
    // The others stand where they stood. Minimised with the class, they can still be on their way back.
    if (pages.length > 0) await this.placeAgain();
    this.tellRoom();
  }

  /** Those that leave the room free keep their places meanwhile. */
  async placeAgain(): Promise<void> {
    if (!this.isRoomWanted) await this.places.placeAgain();
  }

  /** Its page steps aside for the windows over it. */
  private tellRoom(): void {
    clearTimeout(this.rest);
    this.rest = setTimeout(() => {
      const room = this.get('bigClass');
      if (!room) return;
      const { x, y } = room.getContentBounds();
      const above = BIG_CLASS_CHILDREN.flatMap((name): WindowAbove[] => {
        const window = this.get(name);
        if (!window?.isVisible()) return [];
        const bounds = window.getBounds();
        return [{ ...bounds, x: bounds.x - x, y: bounds.y - y, name }];
      });
      room.send('windowsAbove', above);
    }, REST_MS);
  }

  async resize(page: PageName, kind: 'big' | 'normal'): Promise<void> {
    const { bigWindow, windowConfig } = PAGES[page];
    const { width, height } = windowConfig;
    const sizes = { big: bigWindow, normal: width && height ? { width, height } : undefined };
    const size = sizes[kind];
    const window = this.get(page);
    if (!size || !window) return;
    await window.setContentSize(size);
    await window.center();
  }

  /** The named window, else the room that is open, else the entrance. */
  async focus(page: PageName): Promise<void> {
    const window = [page, 'bigClass', 'publicClass', 'entrance']
      .map((name) => this.get(name as PageName))
      .find(Boolean);
    if (!window) return;
    if (window.isMinimized()) await window.restore();
    await window.show();
    await window.focus();
  }

  private register(page: PageName, window: ShellWindow): void {
    this.slots.set(page, window);
    window.on('gone', (reason) => this.emit('gone', page, reason));
    window.on('closed', () => {
      this.slots.delete(page);
      this.away.delete(page);
      this.emit('closed', page);
    });
    if (page === 'bigClass' || PAGES[page].parent === 'bigClass') {
      for (const event of PLACE_EVENTS) window.on(event, () => this.tellRoom());
    }
    window.on('brought-back', () => this.places.broughtBack(page));
    if (page === 'bigClass') window.on('restore', () => this.core.follow(this.bringBack()));
    if (NEIGHBOUR_NAMES.includes(page)) window.on('hide', () => this.core.follow(this.placeAgain()));
    const ids = [...this.slots].map(([name, { contentId }]) => [name, contentId]);
    this.core.store.setData({ currentWindowIds: Object.fromEntries(ids) });
    this.emit('opened', page, window);
  }
}
