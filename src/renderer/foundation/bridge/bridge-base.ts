import type {
  CaptureSource,
  LocalConfig,
  LogArchiveRequest,
  LogLevel,
  MainChannel,
  MessagesToMain,
  RequestChannel,
  RequestsToMain,
  SubWindowChange,
  WindowQuestion,
} from '@common/channels';
import {
  serverTable,
  serviceAddresses,
  type ServerSection,
  type ServerSettings,
  type ServiceAddresses,
} from '@common/environment';
import type { Bounds, Placement } from '@common/geometry';
import { maskSecrets } from '@common/masking';
import type { PageName, SubWindowName } from '@common/pages';
import type { ShellListener, ShellMessageEvent } from '@common/shell-page';
import { LocalStore } from '../settings/local-store';
import { mainCopy } from '../settings/main-copies';
import type { MessageHandler, ReceivedChannel, ReceivedMessages } from './page-messages';
import { windowIdOf } from './window-ids';

const LOG_PREFIXES = {
  record: '【本地录制】----',
  subWindow: '【bigClass注册子窗口事件】----',
  classOver: '【下课】----',
  publicClass: '【直播】----',
} as const;
type LogTag = keyof typeof LOG_PREFIXES;

/**
 * Messages to and from the main process and other windows; pages use nothing else for it.
 * `registerIpcEvent` returns an unsubscribe function:
 * `onScopeDispose(ipc.registerIpcEvent('reload', refresh))`.
 */
export class BridgeBase {
  /** One-way message to the main process. */
  send<Channel extends MainChannel>(channel: Channel, ...values: MessagesToMain[Channel]): void {
    window.shell.send(channel, ...values);
  }

  /** Synchronous request to the main process: it blocks the page, so use it for quick ones only. */
  request<Channel extends RequestChannel>(
    channel: Channel,
    ...values: RequestsToMain[Channel]['values']
  ): RequestsToMain[Channel]['answer'] {
    return window.shell.sendSync(channel, ...values) as RequestsToMain[Channel]['answer'];
  }

  /** Like `sendSync`, without blocking the page. */
  ask<Channel extends RequestChannel>(
    channel: Channel,
    ...values: RequestsToMain[Channel]['values']
  ): Promise<RequestsToMain[Channel]['answer']> {
    return window.shell.ask(channel, ...values) as Promise<RequestsToMain[Channel]['answer']>;
  }

  registerIpcEvent<Channel extends ReceivedChannel>(
    channel: Channel,
    handler: MessageHandler<ReceivedMessages[Channel]>,
  ): () => void {
    return this._registerIpcEvent<Channel>(channel, (_event, ...values) => handler(...values));
  }

  registerIpcEventOnce<Channel extends ReceivedChannel>(
    channel: Channel,
    handler: MessageHandler<ReceivedMessages[Channel]>,
  ): () => void {
    const stop = this.registerIpcEvent<Channel>(channel, (...values) => {
      stop();
      handler(...values);
    });
    return stop;
  }

  /** The event comes first: `sendToWindowId(event.senderId, …)` answers the window that asked. */
  _registerIpcEvent<Channel extends ReceivedChannel>(
    channel: Channel,
    handler: MessageHandler<[event: ShellMessageEvent, ...values: ReceivedMessages[Channel]]>,
  ): () => void {
    const listener = handler as ShellListener;
    window.shell.on(channel, listener);
    return () => window.shell.off(channel, listener);
  }

  getStaticFilePath(name: string, kind?: 'platformStatic'): string {
    return this.request('getStaticFilePath', name, kind);
  }

  /** True on macOS while the client may not use the camera. */
  askCameraAccess(): boolean {
    return this.request('AskCameraAccess');
  }

  /** True on macOS while the client may not record the screen. */
  askScreenAccess(): boolean {
    return this.request('AskScreenAccess');
  }

  /** The macOS release; "" elsewhere. */
  askSystemVersion(): { version: string } | '' {
    return this.request('AskSystemVersion');
  }

  getLocalConfig<Key extends keyof LocalConfig>(...keys: Key[]): Partial<Pick<LocalConfig, Key>> {
    const config = mainCopy('getLocalConfig');
    return Object.fromEntries(
      keys.filter((key) => key in config).map((key) => [key, config[key]]),
    ) as Partial<Pick<LocalConfig, Key>>;
  }

  /** Undefined when the window isn't open. */
  getWindowInfo(name: PageName, question: WindowQuestion): boolean | undefined {
    return this.request('windowInfo', name, question);
  }

  getScreenSources(): CaptureSource[] {
    return this.request('captureSources').filter(({ type }) => type === 1);
  }

  /** The given fields, as far as this section of the current environment defines them. */
  getConfig<Field extends keyof ServerSettings>(
    section: ServerSection,
    ...fields: Field[]
  ): Partial<Pick<ServerSettings, Field>> {
    const settings = serverTable(this.getLocalConfig('environment', 'platform'))?.[section];
    const defined = fields.filter((field) => settings?.[field] !== undefined);
    return Object.fromEntries(defined.map((field) => [field, settings![field]])) as Partial<
      Pick<ServerSettings, Field>
    >;
  }

  getServiceAddress<Service extends keyof ServiceAddresses>(service: Service): ServiceAddresses[Service] {
    return serviceAddresses(this.getLocalConfig('environment', 'platform'))[service];
  }

  /** For what fails without anybody's harm: `task.catch(ipc.logFailure)`. */
  readonly logFailure = (error: unknown): void => this.consoleLog(error, 'warn');

  /**
   * A line in the client's log. A record with a tag is written as "key:value," after the tag's words, and
   * the first such error makes the client report its logs when the class closes.
   */
  consoleLog(content: unknown, level: LogLevel = 'error', tag?: LogTag): void {
    // The request itself has left its line.
    if (content instanceof Error && content.name === 'HttpFailure') return;
    // Also turns errors into text.
    const masked = maskSecrets(content);
    if (!tag || typeof masked !== 'object' || masked === null || Array.isArray(masked)) {
      this.send('consoleLog', { cont: masked, type: level });
      return;
    }
    const fields = Object.entries(masked).map(
      ([name, value]) => `${name}:${value ? JSON.stringify(value) : value},`,
    );
    this.send('consoleLog', { cont: LOG_PREFIXES[tag] + fields.join(''), type: level });
    if (level === 'error' && !LocalStore.getSingleData('autoReport'))
      LocalStore.setData({ autoReport: true });
  }

  /** Collects the client's logs for the course home, which stores them on the server. */
  reportXLog(request: LogArchiveRequest): void {
    this.send('reportXLog', request);
  }

  openExternal(address: string): void {
    this.send('openExternal', address);
  }

  /** A window command by its channel: `setWindow('maximize', { name: 'bigClass' })`. */
  setWindow<Channel extends MainChannel>(channel: Channel, ...values: MessagesToMain[Channel]): void {
    this.send(channel, ...values);
  }

  setDisplayWindow(name: PageName, show: boolean, bounds: Partial<Bounds> | null = null): void {
    this.send('displayWindow', name, show, bounds);
  }

  setBigClassDisplayWindow(
    name: SubWindowName,
    options: { type?: SubWindowChange; data?: Placement } = {},
  ): void {
    this.send('bigClassDisplayWindow', name, options);
  }

  setFocusWindow(name: PageName): void {
    this.send('focusWindow', name);
  }

  setAlwaysOnTopWindow(key: PageName, flag: boolean): void {
    this.send('alwaysOnTopWindow', { key, flag });
  }

  setWindowBounds(windowName: PageName, bounds: Partial<Bounds>): void {
    this.send('setWindowBounds', { windowName, bounds });
  }

  capture(type: 'init' | 'close', targetWinName?: PageName): void {
    this.send('capture', { type, targetWinName });
  }

  /** Message to another page; dropped while its window isn't open. */
  sendToTargetWindow<Channel extends ReceivedChannel>(
    name: PageName,
    channel: Channel,
    ...values: ReceivedMessages[Channel]
  ): void {
    this.sendToWindowId(windowIdOf(name), channel, ...values);
  }

  /** For replies: the id is the `senderId` of the request. */
  sendToWindowId<Channel extends ReceivedChannel>(
    id: number | undefined,
    channel: Channel,
    ...values: ReceivedMessages[Channel]
  ): void {
    if (id) window.shell.sendTo(id, channel, ...values);
  }

  /** Tells the course home to resume an upload. */
  sendToEntrance(uploadKey: string): void {
    this.sendToTargetWindow('entrance', 'uploadFile', uploadKey);
  }
}
