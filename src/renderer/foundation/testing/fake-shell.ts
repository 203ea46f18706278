/*
 * Stands in for the shell that a page finds at `window.shell`, with plain objects and maps behind
 * it. What the page sends either changes `settings` at once or is added to `sent`, while requests
 * are answered from one table, directly or through a promise. A test plays the other side with
 * `receive`, which runs the listeners that the page has registered. The handlers work on the same
 * `settings`, `config` and `sent` objects that the test holds, so changes on either side are seen
 * by both.
 */
import type { LocalConfig, SystemFigures } from '@common/channels';
import type { SettingsRecord } from '@common/settings';
import type { ShellListener, ShellPageApi } from '@common/shell-page';

export interface SentMessage {
  /** Content id of the receiving window; 0 for the main process. */
  to: number;
  channel: string;
  values: unknown[];
}

export interface FakeShellOptions {
  settings?: Partial<SettingsRecord>;
  config?: Partial<LocalConfig>;
  system?: Partial<SystemFigures>;
  /** Answers to further synchronous requests, by channel. */
  answers?: Record<string, (...values: never[]) => unknown>;
}

export interface FakeShell extends ShellPageApi {
  /** The store of all windows, live. */
  settings: Partial<SettingsRecord>;
  config: Partial<LocalConfig>;
  /** One-way messages of the page, oldest first; settings are in `settings`. */
  sent: SentMessage[];
  /** Delivers a message to the page. */
  receive(channel: string, values?: unknown[], senderId?: number): void;
}

const SYSTEM: SystemFigures = {
  type: 'Linux',
  release: '6.1.0',
  cpus: [{ model: 'Test processor', speed: 2400, times: { idle: 1, total: 2 } }],
  totalMem: 16 * 2 ** 30,
  freeMem: 4 * 2 ** 30,
  swapTotal: 0,
  swapFree: 0,
  pageCpu: 1,
  mac: '02:00:00:00:00:01',
};

/** Installs a fake `window.shell`, in Node too, that records messages and answers requests from its options. */
export function installFakeShell(options: FakeShellOptions = {}): FakeShell {
  // Copied, so that the page's writes leave the caller's options as they were.
  const settings: Partial<SettingsRecord> = { ...options.settings };
  const config: Partial<LocalConfig> = { environment: 'test', ...options.config };
  const listeners = new Map<string, Set<ShellListener>>();
  const sent: SentMessage[] = [];

  const answers: Record<string, (...values: never[]) => unknown> = {
    storeGet: () => settings,
    getLocalConfig: () => config,
    systemInfo: () => ({ ...SYSTEM, ...options.system }),
    ...options.answers,
  };

  // Channels that change `settings` and therefore leave no entry in `sent`; only their first value
  // is used.
  const writes: Record<string, (values: never) => void> = {
    storeSet: (record: object) => void Object.assign(settings, record),
    storeClear: (keys: string[]) => keys.forEach((key) => delete settings[key]),
  };

  const shell: FakeShell = {
    settings,
    config,
    sent,
    can: { frameless: true, hide: true, onTop: true, globalKeys: true, sourceList: true },
    send(channel, ...values) {
      if (writes[channel]) writes[channel](values[0] as never);
      else sent.push({ to: 0, channel, values });
    },
    // A channel without an answer gives undefined and no error.
    sendSync: (channel, ...values) => answers[channel]?.(...(values as never[])),
    // Being async, it turns an answer that throws into a rejected promise.
    ask: async (channel, ...values) => shell.sendSync(channel, ...values),
    sendTo: (to, channel, ...values) => void sent.push({ to, channel, values }),
    on(channel, listener) {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
    },
    once(channel, listener) {
      const first: ShellListener = (event, ...values) => {
        // Removed before the call, so a message delivered from within the listener doesn't reach
        // it a second time.
        shell.off(channel, first);
        listener(event, ...values);
      };
      shell.on(channel, first);
    },
    off: (channel, listener) => void listeners.get(channel)?.delete(listener),
    fileUrl: (source) => (typeof source === 'string' ? `file://${source}` : `file:///${source.name}`),
    receive(channel, values = [], senderId = 0) {
      // The copy limits the round to listeners present at its start; one that is added meanwhile
      // waits for the next message.
      for (const listener of [...(listeners.get(channel) ?? [])])
        listener({ senderId }, ...(values as never[]));
    },
  };
  (globalThis as { window?: { shell?: ShellPageApi } }).window ??= globalThis as never;
  // Clears the page's cache of an earlier shell's settings.
  (window.shell as Partial<FakeShell> | undefined)?.receive?.('storeChanged');
  // Assigned after the message above, which has to go through the earlier shell, where the
  // listeners so far are registered.
  window.shell = shell;
  return shell;
}
