import type { PageName } from '@common/pages';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from './client';
import { startCrashReports } from './crash-reports';
import { postReport } from './network/report-poster';
import { textsOf } from './texts';
import { PAGES } from './windows/page-table';
import { openRecordingWindow, stopRecording } from './windows/recording-window';
import { BIG_CLASS_CHILDREN } from './windows/window-manager';

const CRASH = { kpi_key: 'live_renderer_crash', kpi_topic: 'startLive:crash' };

interface StoredLesson {
  app_id?: string;
  id?: string;
  user_id?: string;
}

function storedLesson({ store }: Client): StoredLesson {
  try {
    return (JSON.parse(store.getSingleData('bigClass') || '{}') as StoredLesson | null) ?? {};
  } catch {
    return {};
  }
}

async function report(client: Client, page: PageName, fields: Record<string, unknown>): Promise<void> {
  try {
    await postReport(client, page, { ...CRASH, ...fields });
    client.print('info', '崩溃上报成功');
    if (page === 'publicClass') client.store.setData({ liveStreamFlag: null });
  } catch (error) {
    client.print('error', `崩溃上报失败 ${error}`);
  }
}

/** Reports the crash, removes the room's close guard and stores the crash flag for its next start. */
function recordRoomCrash(client: Client, page: 'bigClass' | 'publicClass', reason: string): void {
  const { store, follow } = client;
  if (page === 'publicClass') {
    follow(report(client, page, { trace_id: store.getSingleData('liveStreamFlag') }));
    store.setData({ isDisableClosePublicClass: 0, isCrashPublicClass: true });
    return;
  }
  const { app_id = '', id = '', user_id = '' } = storedLesson(client);
  follow(
    report(client, page, {
      app_id,
      alive_id: id,
      user_id,
      'params[api_name]': 'bigClass_crash',
      'params[reason]': reason,
    }),
  );
  store.setData({ isDisableCloseBigClass: 0, isCrashBigClass: true });
}

/** Shows an error message, then quits. */
async function giveUp(client: Client, page: PageName): Promise<void> {
  const { title, crashed, ok } = textsOf(client.store);
  await client.shell.messageBox({
    title,
    message: crashed,
    buttons: [ok],
    owner: page === 'bigClass' ? client.windows.get(page) : undefined,
  });
  if (process.platform === 'win32') client.store.setData({ isDisableGPU: 1 });
  client.end('quit');
}

/** Handles a crash of the browser process: reports it for open rooms and restarts the client. */
function browserGone(client: Client, reason: string): void {
  const { windows, store, print } = client;
  print('error', { type: 'browser-process-gone', reason });
  for (const page of ['bigClass', 'publicClass'] as const) {
    if (windows.get(page)) recordRoomCrash(client, page, reason);
  }
  if (process.platform === 'win32') store.setData({ isDisableGPU: 1 });
  client.end('crashed');
}

/** Asks the user whether to wait for an unresponsive page or to reload it. */
function askAboutHanging(client: Client, page: PageName, window: ShellWindow): void {
  let question: AbortController | undefined;
  window.on('responsive', () => question?.abort());
  window.on('unresponsive', async () => {
    if (question) return;
    client.print('warn', `${page} does not respond`);
    question = new AbortController();
    const { title, pageHangs, wait, reload } = textsOf(client.store);
    const { signal } = question;
    const ask = { title, message: pageHangs, buttons: [wait, reload], signal };
    const chosen = await client.shell.messageBox(ask).catch(() => -1);
    question = undefined;
    if (chosen !== 1 || window.isDestroyed()) return;
    // The sub-windows follow the stores of the page that is gone; the new one opens its own.
    if (page === 'bigClass') {
      // The new page would stand in the small window of a share that nobody can end.
      if (client.sharing.isOn()) client.follow(client.sharing.quit());
      for (const child of BIG_CLASS_CHILDREN) client.follow(client.windows.get(child)?.destroy());
    }
    client.follow(window.reload());
  });
}

/** Handles crashed and unresponsive pages, and a crash of the browser process. */
export function handleCrashes(client: Client): void {
  const { windows, store, print, follow } = client;
  startCrashReports(client);

  const actions: Partial<Record<PageName, (reason: string) => Promise<void> | undefined>> = {
    async publicClass(reason) {
      recordRoomCrash(client, 'publicClass', reason);
      follow(windows.get('h5Preview')?.close());
      await giveUp(client, 'publicClass');
    },
    async bigClass(reason) {
      recordRoomCrash(client, 'bigClass', reason);
      stopRecording(client);
      await giveUp(client, 'bigClass');
    },
    async shareRecord() {
      store.setData({ shareRecordCrashed: 1 });
      await openRecordingWindow(client);
    },
    // The preview's buttons went with its page; the live opens another.
    h5Preview: () => windows.get('h5Preview')?.destroy(),
    // Logged in and between two lessons: nothing is lost by loading it again.
    entrance: () => windows.get('entrance')?.reload(),
  };

  windows.on('gone', (page, reason) => {
    print('error', { type: 'render-process-gone监控上报', page, reason });
    const action = actions[page];
    if (action) follow(action(reason));
    // Sub-windows close only with their room, so nobody could open them anew. The class goes on, and its
    // recording too.
    if (PAGES[page].subWindow) follow(windows.get(page)?.reload());
  });
  windows.on('opened', (page, window) => askAboutHanging(client, page, window));
  client.shell.on('ended', (crash) => crash && browserGone(client, crash));
}
