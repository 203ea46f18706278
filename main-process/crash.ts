import type { PageName } from '@common/pages';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from './client';
import { startCrashReports } from './crash-reports';
import { postReport } from './network/report-poster';
import { textsOf } from './texts';
import { PAGES } from './windows/page-table';
import { openRecordingWindow, stopRecording } from './windows/recording-window';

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

/** A room's user may close it from now on, and finds out the next time why it had ended. */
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

/** The room cannot go on: its user hears of it and starts the client anew. */
async function giveUp(client: Client, page: PageName): Promise<void> {
  await client.shell.messageBox({
    title: '提示',
    message: '发生了意外错误，请重新打开Brinvo助手',
    buttons: ['确定'],
    owner: page === 'bigClass' ? client.windows.get(page) : undefined,
  });
  if (process.platform === 'win32') client.store.setData({ isDisableGPU: 1 });
  client.end('quit');
}

/** What follows when the browser with all its windows has gone: the next run opens them again. */
function browserGone(client: Client, reason: string): void {
  const { windows, store, print } = client;
  print('error', { type: 'browser-process-gone', reason });
  for (const page of ['bigClass', 'publicClass'] as const) {
    if (windows.get(page)) recordRoomCrash(client, page, reason);
  }
  if (process.platform === 'win32') store.setData({ isDisableGPU: 1 });
  client.end('crashed');
}

/** Only the user knows whether a page that hangs is worth waiting for. */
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
    if (chosen === 1 && !window.isDestroyed()) client.follow(window.reload());
  });
}

/** What follows when a page's process has gone or stands still, or the whole browser has gone. */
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
    // Logged in and between two lessons: nothing is lost by loading it again.
    entrance: () => windows.get('entrance')?.reload(),
  };

  windows.on('gone', (page, reason) => {
    print('error', { type: 'render-process-gone监控上报', page, reason });
    const action = actions[page];
    if (action) follow(action(reason));
    else if (page.startsWith('bigClass')) stopRecording(client);
    // They close only with their room, so nobody could open them anew.
    if (PAGES[page].subWindow) follow(windows.get(page)?.reload());
  });
  windows.on('opened', (page, window) => askAboutHanging(client, page, window));
  client.shell.on('ended', (crash) => crash && browserGone(client, crash));
}
