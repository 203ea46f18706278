/*
 * Runs the desktop shell on top of a browser that is driven over a pipe. Opening requests pass one
 * at a time through a queue to the window opener, and the resulting windows land in one map that
 * the services, the opener and the parent-child wiring share. Browser events and page reports come
 * back in and are routed to the window concerned by target id. A timer looks for sleep and changed
 * displays. When the last window that is no hidden page closes, the browser is asked to quit, and
 * its end tears down everything else.
 */
import { EventEmitter } from 'node:events';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import type { DisplayInfo } from '@common/geometry';
import { wait } from '@common/wait';
import { CaptureSources } from './screen/capture-sources';
import type {
  DesktopShell,
  MessageBoxOptions,
  ShellStartOptions,
  ShellWindow,
  WindowOptions,
} from './contract';
import type { DesktopTool, ToolWindow } from './desktop-tool';
import { Displays } from './screen/displays';
import { Downloads, userDownloads } from './downloads';
import { openExternal } from './external';
import { keepWithParent } from './window/child-windows';
import { tellOfDisplays } from './window/lost-display';
import type { MessageHub } from './hub';
import { inBackground } from './in-background';
import type { RunningBrowser } from './browser/launch';
import { showMessageBox } from './message-box';
import { WindowOpener } from './opener';
import { PageCpu } from './window/page-cpu';
import { PAGE_ORIGIN } from './browser/page-port';
import type { PageServer } from './page-server';
import { ScreenPictures } from './screen/screen-pictures';
import { BrowserWindow } from './window/window';
import type { PageReport } from './wire';
import { PageServices } from './page-services';

/** Polling interval for displays, system sleep and unresponsive pages. */
const TICK_MS = 2000;
/**
 * Added to the tick itself: with 2,000 ms ticks, a gap of 13,000 ms counts as sleep, one of 11,000
 * ms as a mere delay.
 */
const SLEPT_MS = 10_000;
/** Window managers move windows themselves when a display goes. */
const DISPLAYS_SETTLE_MS = 500;
/**
 * Time the browser gets to close by itself before it is killed.
 */
const QUIT_LIMIT_MS = 5000;

/** Permissions granted to the client's own pages; all others are denied. */
const PERMISSIONS = [
  'audioCapture',
  'videoCapture',
  'displayCapture',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'wakeLockScreen',
  'speakerSelection',
  'durableStorage',
  'idleDetection',
];

/**
 * The map of windows is shared by reference, so entries must be added and deleted in place; a
 * replacement map would leave its other holders with stale windows.
 */
interface ShellParts {
  options: ShellStartOptions;
  windows: Map<number, BrowserWindow>;
  hub: MessageHub;
  server: PageServer;
  browser: RunningBrowser;
  tool: DesktopTool | undefined;
  startToolWindow: ToolWindow | undefined;
  pageScript: string;
  fileKey: string;
}

export class ChromiumShell implements DesktopShell {
  private readonly emitter = new EventEmitter();
  private readonly screens = new Displays();
  private readonly sources = new CaptureSources();
  private readonly pictures: ScreenPictures;
  private readonly cpu = new PageCpu();
  private readonly services: PageServices;
  private readonly opener: WindowOpener;
  private readonly downloads: Downloads;
  /** Settles once displays are known and pages may use what they need. */
  private readonly prepared: Promise<unknown>;
  /**
   * Tail of the queue of openings. It never rejects, so a new opening can be chained to it at any
   * time.
   */
  private opening: Promise<unknown> = Promise.resolve();
  /**
   * Incremented before use, so the first window gets 1. A failed opening uses up its number.
   */
  private lastContentId = 0;
  private tick: NodeJS.Timeout | undefined;
  /**
   * Lets the first resume pass the debounce, even when performance.now() is still below TICK_MS.
   */
  private lastResume = -Infinity;
  private isQuitting = false;

  constructor(private readonly parts: ShellParts) {
    const { windows, browser, options } = parts;
    this.services = new PageServices(windows);
    this.canHide = parts.tool !== undefined;
    this.pictures = new ScreenPictures(parts.server, options.headless);
    this.downloads = new Downloads(browser.pipe, options.downloadsFolder ?? userDownloads());
    void browser.ended.then((crash) => this.browserEnded(crash));
    browser.pipe.listen('', (method, params) => {
      browser.targets.handle(method, params);
      this.browserEvent(method, params);
    });
    // The three run side by side, and the first failure rejects the whole.
    this.prepared = Promise.all([
      this.screens.look(browser.startSession),
      this.downloads.start(),
      browser.pipe.send('Browser.grantPermissions', { origin: PAGE_ORIGIN, permissions: PERMISSIONS }),
    ]);
    // The first window tells of its failure.
    this.prepared.catch(() => {});
    // Must come after prepared is assigned, because the opener receives the promise itself. The
    // entries below the spreads win over equal names in them.
    this.opener = new WindowOpener({
      ...parts,
      ...browser,
      policy: options.policy,
      displays: this.screens,
      prepared: this.prepared,
      onReport: (window, report) => this.handleReport(window, report),
    });
    this.watch();
  }

  /**
   * Compares wall-clock times, since a monotonic clock may stand still while the system sleeps.
   */
  private watch(): void {
    let last = Date.now();
    this.tick = setInterval(() => {
      const now = Date.now();
      if (now - last > TICK_MS + SLEPT_MS) this.resumed();
      last = now;
      for (const window of this.parts.windows.values()) window.lookAtPage();
      inBackground(this.lookAtDisplays());
    }, TICK_MS);
  }

  /** Debounced, because every page reports it. */
  private resumed(): void {
    // Monotonic here, so that setting the system clock back can't suppress a resume. After a
    // report at 5,000 ms, one at 6,500 is dropped and one at 7,000 passes.
    const now = performance.now();
    if (now - this.lastResume < TICK_MS) return;
    this.lastResume = now;
    this.emitter.emit('resume');
  }

  /**
   * Needs a live page to ask through; without one, or when the question fails, nothing counts as
   * changed and a later tick asks again.
   */
  private async lookAtDisplays(): Promise<void> {
    const page = this.openWindows().find((window) => !window.isGone && !window.link.isWaiting);
    // Read before look(), which may put a new list in its place; windows are later compared with
    // the old one.
    const before = this.screens.list;
    const isChanged = page && (await this.screens.look(page.session).catch(() => false));
    if (!isChanged) return;
    this.emitter.emit('displays-changed');
    await wait(DISPLAYS_SETTLE_MS);
    // The windows are listed anew, since some may have opened or closed during the wait.
    await tellOfDisplays(this.openWindows(), before);
  }

  /** Windows without the hidden pages, which do not keep the program running. */
  private openWindows(): BrowserWindow[] {
    return [...this.parts.windows.values()].filter((window) => !window.options.hiddenPage);
  }

  private windowOf(targetId: string): BrowserWindow | undefined {
    return [...this.parts.windows.values()].find((window) => window.session.targetId === targetId);
  }

  private browserEvent(method: string, params: any): void {
    if (method === 'Target.targetDestroyed') {
      this.windowOf(params.targetId)?.targetGone();
    } else if (method === 'Target.targetCrashed') {
      this.windowOf(params.targetId)?.pageGone(params.status);
    } else if (method === 'Browser.downloadWillBegin') {
      // The id of a page's main frame equals its target id, which is why a frame id can find the
      // window. Without a match the download still begins, but no window hears of it.
      const window = this.windowOf(params.frameId);
      this.downloads.begin(params, (download) => window?.emit('download', download));
    } else if (method === 'Browser.downloadProgress') {
      inBackground(this.downloads.progress(params));
    }
  }

  /**
   * For 'begun', the window handles the report before the first answers are sent: welcome() yields
   * at its await, and pageReported() runs in the meantime.
   */
  private handleReport(window: BrowserWindow, report: PageReport): void {
    if (report.kind === 'begun') inBackground(this.welcome(window));
    if (report.kind === 'shortcut') this.services.pressed(report.accelerator);
    if (report.kind === 'unlocked') this.resumed();
    window.pageReported(report);
  }

  private async welcome(window: BrowserWindow): Promise<void> {
    const { hub, options } = this.parts;
    this.services.tell(window, await hub.answersFor(window, options.firstRequests ?? []));
  }

  /**
   * Checks for the page before joining the queue, so a wrong name rejects at once and uses up no
   * content id.
   */
  async openWindow(options: WindowOptions): Promise<ShellWindow> {
    await access(join(this.parts.options.pagesFolder, options.page)).catch(() => {
      throw new Error(`There is no page ${options.page}`);
    });
    return this.open(options);
  }

  /** Serialised: a new X11 window is identified by being the next one. */
  private open(options: WindowOptions): Promise<BrowserWindow> {
    const opened = this.opening.then(async () => {
      // The id is drawn when the turn comes, not at the call, so ids follow the order of opening.
      const window = await this.opener.open(options, ++this.lastContentId);
      this.parts.windows.set(window.contentId, window);
      window.on('closed', () => this.windowClosed(window));
      keepWithParent(window, this.parts.windows);
      return window;
    });
    // The caller gets the failure through opened; the queue swallows it, or one failed window
    // would block those after it.
    this.opening = opened.catch(() => {});
    return opened;
  }

  private windowClosed(window: BrowserWindow): void {
    this.parts.windows.delete(window.contentId);
    if (!this.openWindows().length) inBackground(this.quit());
  }

  /**
   * Listeners of 'ended' run while the windows are still in the map. A crash is passed on only if
   * nobody had asked to quit.
   */
  private browserEnded(crash: string | undefined): void {
    clearInterval(this.tick);
    this.emitter.emit('ended', this.isQuitting ? undefined : crash);
    // Walks a copy, because closing windows delete themselves from the map.
    for (const window of [...this.parts.windows.values()]) window.targetGone();
    this.parts.server.close();
    this.parts.tool?.close();
  }

  windowById = (contentId: number) => this.parts.windows.get(contentId);
  readonly canHide: boolean;
  displays = (): DisplayInfo[] => this.screens.list;
  primaryDisplay = (): DisplayInfo => this.screens.primary;
  captureSources = (otherWindows: string, withOwnWindows: boolean) =>
    this.sources.list(this.screens.list, withOwnWindows ? this.openWindows() : [], otherWindows);
  takeScreenPictures = () => this.pictures.take(this.screens.list, this.openWindows());
  /**
   * Only a BrowserWindow has a session to measure; other implementations count as 0.
   */
  pageCpu = (window: ShellWindow) => (window instanceof BrowserWindow ? this.cpu.percent(window.session) : 0);
  openExternal = (address: string) => openExternal(address);
  startPowerSaveBlocker = (_kind: string) => this.services.startPowerSaveBlocker();
  stopPowerSaveBlocker = (id: number) => this.services.stopPowerSaveBlocker(id);
  registerShortcut = (keys: string, action: () => void) => this.services.registerShortcut(keys, action);
  unregisterShortcuts = () => this.services.unregisterShortcuts();
  devToolsAddress = () => this.parts.browser.devToolsAddress;
  on = (name: string, listener: (crash?: string) => void) => void this.emitter.on(name, listener);

  /**
   * Goes through open() and so waits its turn in the same queue, but skips the page check of
   * openWindow(). The icon comes from the first open window and is undefined if there is none.
   */
  messageBox(options: MessageBoxOptions): Promise<number> {
    const { hub, server } = this.parts;
    const icon = this.openWindows()[0]?.options.icon;
    return showMessageBox(options, { hub, server, open: (look) => this.open({ ...look, icon }) });
  }

  async setFrameCookie(address: string, name: string, value: string): Promise<void> {
    // Stores the cookie for frames of another site embedded in the client's pages; the same
    // address opened at top level doesn't see it. SameSite None requires secure.
    const partitionKey = { topLevelSite: PAGE_ORIGIN, hasCrossSiteAncestor: true };
    const cookie = { url: address, name, value, secure: true, sameSite: 'None', partitionKey };
    await this.parts.browser.pipe.send('Storage.setCookies', { cookies: [cookie] });
  }

  async quit(): Promise<void> {
    const { pipe, ended, kill } = this.parts.browser;
    // Set before the request, so that browserEnded() doesn't report this end as a crash.
    this.isQuitting = true;
    // Not awaited: the pipe may break before an answer comes, and ended is what tells that the
    // browser has gone.
    pipe.send('Browser.close').catch(() => {});
    const timer = setTimeout(kill, QUIT_LIMIT_MS);
    // If the browser has ended already, this continues before the timer can fire, and kill is not
    // called.
    await ended;
    clearTimeout(timer);
  }
}
