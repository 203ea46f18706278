/*
 * Handles the calls that concern the machine or the client as a whole: opening addresses in the
 * browser, restarting and quitting, logs, HTTP requests, system figures and power-save blockers.
 * Requests answer directly, whereas messages that produce a result send it back on a channel of
 * its own, to the sender or to the entrance. The only state kept here is the table of power-save
 * blockers, which is cleared as their windows close.
 */
import { uptime } from 'node:os';
import { ENVIRONMENTS } from '@common/environment';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';
import { staticFilePath } from '../files/folders';
import { createLogArchive, readLogSpan } from '../logs/log-archive';
import { askServer } from '../network/http-proxy';
import { macVersion, readSystemFigures, systemLanguage } from '../system-figures';
import { debugActions } from '../windows/shortcuts';
import { pageOf } from '../windows/window-manager';
import { textsOf } from '../texts';
import type { ChannelPart } from '../channel-part';

/** Panes of the macOS security settings that pages may open. */
const SETTINGS_PANE =
  /^x-apple\.systempreferences:com\.apple\.preference\.security\?Privacy_(?:ScreenCapture|Camera)$/;

function isOpenable(address: unknown): address is string {
  if (typeof address !== 'string') return false;
  if (SETTINGS_PANE.test(address)) return process.platform === 'darwin';
  return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol);
}

/** Figures of the machine, logs and everything else that concerns no window. */
export function systemChannels(client: Client): ChannelPart {
  const { shell, store, windows, folders, print, follow } = client;

  async function changeEnvironment(): Promise<void> {
    const names = Object.keys(ENVIRONMENTS);
    const message = `The client starts anew. Now: ${client.config.read(['environment']).environment}`;
    const chosen = names[await shell.messageBox({ title: 'Change Environment', message, buttons: names })];
    // An answer that matches no button gives `undefined` here, and nothing changes.
    if (!chosen) return;
    client.config.setEnvironment(chosen);
    client.end('restart');
  }

  async function openDebugMenu(sender: ShellWindow): Promise<void> {
    const entries = [
      ...debugActions(client, () => sender),
      { name: 'Change Environment', run: () => follow(changeEnvironment()) },
    ];
    // Buttons keep the order of `entries`, so the index that the box returns picks the action.
    const buttons = entries.map(({ name }) => name);
    const chosen = await shell.messageBox({ title: 'Debuger', message: sender.options.title, buttons });
    entries[chosen]?.run();
  }

  /** A platform that was started here has its pages in both languages. */
  function inOwnLanguage(address: string): string {
    const { platform } = client.config.read(['platform']);
    const page = new URL(address);
    if (!platform || page.origin !== new URL(platform).origin) return address;
    page.searchParams.set('language', store.getSingleData('language') ?? 'zh');
    return page.href;
  }

  /** Fails as root, and where no browser is installed. */
  async function openOutside(address: string, owner: ShellWindow): Promise<void> {
    try {
      await shell.openExternal(inOwnLanguage(address));
    } catch (error) {
      print('error', error);
      // The box repeats the address, so that the user can still open it by hand.
      const { title, notOpened, ok } = textsOf(store);
      await shell.messageBox({ title, message: `${notOpened}\n${address}`, buttons: [ok], owner });
    }
  }

  /** The rooms may refuse; then the client goes on. */
  async function quit(): Promise<void> {
    for (const page of ['bigClass', 'publicClass', 'entrance'] as const) {
      // Rooms come before the entrance. A window still present after its close was awaited has
      // refused, and the loop stops there, leaving the remaining windows open.
      await windows.get(page)?.close();
      if (windows.get(page)) return;
    }
  }

  /** Power-save blockers by window; released when the window closes. */
  const awake = new Map<number, ShellWindow>();
  // Used both when a page asks and when its window is gone. The entry leaves the table first, so a
  // later sweep does not stop the same blocker twice.
  function letSleep(id: number): void {
    awake.delete(id);
    shell.stopPowerSaveBlocker(id);
  }
  windows.on('closed', () => {
    // Goes by destroyed windows rather than by the page that closed, as one window may hold
    // several blockers. Deleting entries of a `Map` while looping over it is allowed.
    for (const [id, window] of awake) if (window.isDestroyed()) letSleep(id);
  });

  return {
    messages: {
      closeClient: quit,
      reboot: () => client.end('restart'),
      openDebugMenu,
      consoleLog: (_sender, { cont, type = 'error' }) => print(type, cont),
      openExternal(sender, address) {
        if (isOpenable(address)) follow(openOutside(address, sender));
        else print('warn', `Not opened in the browser: ${address}`);
      },
      async reportXLog(_sender, { timeStamp, id, originType, type, userId, day }) {
        // If the archive fails, the hub logs the error, the entrance gets no message and
        // `autoReport` stays set.
        const data = await createLogArchive([folders.engineLogs, folders.logs], readLogSpan(timeStamp, day));
        // The result goes to the entrance, even when a class asked for the report.
        if (type === 'autoReport') windows.send('entrance', 'autoReadFileDone', { data, userId });
        else windows.send('entrance', 'readFileDone', { data, id, originType });
        if (store.getSingleData('autoReport')) store.setData({ autoReport: false });
      },
      async httpGet(sender, host, _port, path, params, id) {
        // The page picks the id and listens on the channel made from it: id `7` is answered on
        // `7Finished`. The port is not used.
        sender.send(`${id}Finished`, await askServer(client, { method: 'GET', host, path, params }));
      },
      async httpPost(sender, host, _port, path, params, id) {
        sender.send(`${id}Finished`, await askServer(client, { method: 'POST', host, path, params }));
      },
    },

    requests: {
      getLocale: systemLanguage,
      getStaticFilePath: (_sender, name, kind) => staticFilePath(client.programFolder, name, kind),
      // The browser asks for these rights itself, at the first use.
      AskScreenAccess: () => false,
      AskCameraAccess: () => false,
      AskSystemVersion: macVersion,
      systemInfo: (sender) => readSystemFigures(shell.pageCpu(sender)),
      // Start of the machine in milliseconds since the epoch: `uptime` counts seconds, so 3600
      // gives the time one hour ago. It is worked out at each request and may differ slightly
      // between two.
      systemStart: () => Date.now() - uptime() * 1000,
      displays: () => shell.displays(),
      // A class shares no window of the client itself.
      captureSources: (sender) =>
        shell.captureSources(textsOf(store).otherWindows, pageOf(sender) !== 'bigClass'),
      powerStart(sender, kind) {
        const id = shell.startPowerSaveBlocker(kind);
        // Remembers the asking window, so that the blocker can be released if the page never sends
        // `powerStop`.
        awake.set(id, sender);
        return id;
      },
      powerStop: (_sender, id) => letSleep(id),
    },
  };
}
