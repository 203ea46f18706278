import { randomBytes, timingSafeEqual } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CaptureSource } from '@common/channels';
import type { DisplayInfo } from '@common/geometry';
import type {
  DesktopShell,
  MessageBoxOptions,
  ShellStartOptions,
  ShellWindow,
  WindowOptions,
} from './contract';
import { DevToolsSession } from './devtools';
import { launchBrowser, type RunningBrowser } from './launch';
import { nodeBase64 } from './node-base64';
import { pack, unpack } from './packing';
import { PageLink } from './page-link';
import { PAGE_ORIGIN, PageServer, START_PATH } from './page-server';
import { BrowserWindow } from './window';
import { PAGE_TO_MAIN, type MessageHead, type PageReport, type PageSettings } from './wire';

const BLANK = 'about:blank#client-window-';

export async function createShell(options: ShellStartOptions): Promise<DesktopShell> {
  const shell = new ChromiumShell(options);
  await shell.start();
  return shell;
}

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

class ChromiumShell implements DesktopShell {
  private readonly emitter = new EventEmitter();
  private readonly windows = new Map<number, BrowserWindow>();
  private readonly server: PageServer;
  private readonly fileKey = randomBytes(32).toString('hex');
  private browser!: RunningBrowser;
  private pageScript = '';
  private lastContentId = 0;
  private opening: Promise<unknown> = Promise.resolve();
  /** Address of a window that was ordered → its target, once there. */
  private readonly ordered = new Map<string, (targetId: string) => void>();
  private startTarget: string | undefined;

  constructor(private readonly options: ShellStartOptions) {
    this.server = new PageServer({
      pagesFolder: options.pagesFolder,
      fileKey: this.fileKey,
      readableFolders: () => options.policy.readableFolders(),
      call: (token, body) => this.answerCall(token, body),
    });
  }

  async start(): Promise<void> {
    const profile = join(this.options.dataFolder, 'browser');
    await mkdir(profile, { recursive: true });
    const settings: PageSettings = {
      can: { frameless: false, hide: false, onTop: false, globalKeys: false, sourceList: false },
      origin: PAGE_ORIGIN,
      fileKey: this.fileKey,
    };
    const script = await readFile(this.options.pageScript, 'utf8');
    this.pageScript = `(function (shellSettings) {${script}\n})(${JSON.stringify(settings)})`;
    this.browser = await launchBrowser(this.options, profile, await this.server.listen());
    const { pipe, ended } = this.browser;
    void ended.then(() => this.browserEnded());
    const first = this.targetOf(PAGE_ORIGIN + START_PATH);
    pipe.listen('', (method, params) => this.browserEvent(method, params));
    await pipe.send('Target.setDiscoverTargets', { discover: true });
    this.startTarget = await Promise.race([
      first,
      ended.then(() => Promise.reject(new Error('The browser ended at its start'))),
    ]);
  }

  private targetOf(address: string): Promise<string> {
    return new Promise((done) => this.ordered.set(address, done));
  }

  private browserEvent(method: string, params: any): void {
    if (method === 'Target.targetCreated' || method === 'Target.targetInfoChanged') {
      this.targetSeen(params.targetInfo);
    } else if (method === 'Target.targetDestroyed') {
      this.windowOf(params.targetId)?.targetGone();
    } else if (method === 'Target.targetCrashed') {
      this.windowOf(params.targetId)?.emit('gone', params.status);
    }
  }

  private windowOf(targetId: string): BrowserWindow | undefined {
    return [...this.windows.values()].find((window) => window.session.targetId === targetId);
  }

  private targetSeen({ targetId, type, url }: TargetInfo): void {
    if (type !== 'page' || !url || targetId === this.startTarget || this.windowOf(targetId)) return;
    const order = this.ordered.get(url);
    this.ordered.delete(url);
    order?.(targetId);
  }

  openWindow(options: WindowOptions): Promise<ShellWindow> {
    const opened = this.opening.then(() => this.open(options));
    this.opening = opened.catch(() => {});
    return opened;
  }

  private async open(options: WindowOptions): Promise<ShellWindow> {
    if (!existsSync(join(this.options.pagesFolder, options.page))) throw new Error(`No page ${options.page}`);
    const { pipe } = this.browser;
    const contentId = ++this.lastContentId;
    const targetId = await this.makeTarget(options, contentId);
    const session = await DevToolsSession.attach(pipe, targetId);
    const link: PageLink = new PageLink(session, {
      message: (head, valuesText) => this.handleMessage(window, head, valuesText),
      report: (report) => this.handleReport(window, report),
    });
    const window = new BrowserWindow(contentId, options, pipe, session, link);
    this.windows.set(contentId, window);
    window.on('closed', () => this.windowClosed(window));
    session.listen((method, params) => this.pageEvent(window, method, params));
    session.tell('Page.enable');
    session.tell('Runtime.enable');
    session.tell('Runtime.addBinding', { name: PAGE_TO_MAIN });
    session.tell('Page.addScriptToEvaluateOnNewDocument', { source: this.pageScript });
    session.tell('Page.navigate', { url: `${PAGE_ORIGIN}/${options.page}` });
    if (options.show === false && !options.hiddenPage) void window.hide();
    return window;
  }

  private async makeTarget(options: WindowOptions, contentId: number): Promise<string> {
    const { pipe } = this.browser;
    if (options.hiddenPage) {
      return (await pipe.send('Target.createTarget', { url: 'about:blank', hidden: true })).targetId;
    }
    if (this.startTarget) {
      const target = this.startTarget;
      this.startTarget = undefined;
      return target;
    }
    const opener = [...this.windows.values()].find((window) => !window.options.hiddenPage);
    if (!opener) throw new Error('No window left that could open another');
    const address = BLANK + contentId;
    const target = this.targetOf(address);
    const features = `popup,noopener,width=${options.width ?? 800},height=${options.height ?? 600}`;
    await opener.session.evaluate(`void open(${JSON.stringify(address)}, '', '${features}')`, true);
    return target;
  }

  private pageEvent(window: BrowserWindow, method: string, params: any): void {
    if (method === 'Runtime.bindingCalled' && params.name === PAGE_TO_MAIN) {
      window.link.receive(params.payload);
    } else if (method === 'Page.javascriptDialogOpening' && params.type === 'beforeunload') {
      window.session.tell('Page.handleJavaScriptDialog', { accept: window.mayLeave() });
    }
  }

  private handleReport(window: BrowserWindow, report: PageReport): void {
    if (report.kind === 'begun') window.pageBegun();
    if (report.kind === 'view') window.pageSeen(report.view);
    if (report.kind === 'painted') window.emit('ready');
    // Without an act of the user a page cannot ask before it closes.
    if (report.kind === 'loaded') window.session.evaluate('0', true).catch(() => {});
  }

  private handleMessage(sender: BrowserWindow, { channel, to }: MessageHead, valuesText: string): void {
    if (to !== undefined) {
      const receiver = this.windows.get(to);
      if (receiver && this.options.policy.mayMessage(sender, receiver)) {
        receiver.link.send(sender.contentId, channel, valuesText);
      }
      return;
    }
    try {
      this.options.handlers.onMessage(sender, channel, unpack(valuesText, nodeBase64));
    } catch (error) {
      console.error(`Message "${channel}" failed:`, error);
    }
  }

  private async answerCall(token: string, body: string): Promise<string | undefined> {
    const given = Buffer.from(token);
    const sender = [...this.windows.values()].find(
      ({ link }) => link.token?.length === given.length && timingSafeEqual(link.token, given),
    );
    if (!sender) return undefined;
    const end = body.indexOf('\n');
    const { channel, n }: MessageHead = JSON.parse(body.slice(0, end));
    await sender.link.handledUntil(n ?? 0);
    let value: unknown;
    try {
      value = await this.options.handlers.onRequest(sender, channel, unpack(body.slice(end + 1), nodeBase64));
    } catch (error) {
      console.error(`Request "${channel}" failed:`, error);
    }
    return pack([value], nodeBase64);
  }

  private windowClosed(window: BrowserWindow): void {
    this.windows.delete(window.contentId);
    if (![...this.windows.values()].some((other) => !other.options.hiddenPage)) void this.quit();
  }

  private browserEnded(): void {
    for (const window of this.windows.values()) window.targetGone();
    this.server.close();
    this.emitter.emit('ended');
  }

  windowById = (contentId: number) => this.windows.get(contentId);
  displays = (): DisplayInfo[] => [];
  primaryDisplay = (): DisplayInfo => this.displays()[0]!;
  captureSources = (): CaptureSource[] => [];
  pageCpu = (_window: ShellWindow) => 0;
  messageBox = async (_options: MessageBoxOptions) => 0;
  setFrameCookie = async (_address: string, _name: string, _value: string) => {};
  openExternal = async (_address: string) => {};
  startPowerSaveBlocker = (_kind: string) => 0;
  stopPowerSaveBlocker = (_id: number) => {};
  registerShortcut = (_accelerator: string, _action: () => void) => {};
  unregisterShortcuts = () => {};
  on(name: string, listener: () => void): void {
    this.emitter.on(name, listener);
  }
  devToolsAddress = () => undefined;

  async quit(): Promise<void> {
    this.browser.pipe.send('Browser.close').catch(() => {});
    await this.browser.ended;
  }
}
