import type { PageName } from '@common/pages';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';
import { runningUploads } from '../files/running-uploads';
import { textsOf } from '../texts';
import { PAGES } from './page-table';
import { BIG_CLASS_CHILDREN } from './window-manager';

/** Rooms ask their user before they close, unless their page has taken the guard away. */
const ROOM_GUARDS = {
  bigClass: { setting: 'isDisableCloseBigClass', question: 'bigClassClose' },
  publicClass: { setting: 'isDisableClosePublicClass', question: 'publicClassClose' },
} as const;

const isRoom = (page: PageName): page is keyof typeof ROOM_GUARDS => page in ROOM_GUARDS;

/** Which windows refuse to close, and what follows when one has closed. */
export function guardClosing(client: Client): void {
  const { windows, store, print } = client;
  /** Whether uploads may end with the entrance; "asked" while its user makes up his mind. */
  let mayEndUploads: boolean | 'asked' = false;

  async function askAboutUploads(entrance: ShellWindow): Promise<void> {
    if (mayEndUploads === 'asked') return;
    mayEndUploads = 'asked';
    const { title, uploadsEnd, closeAnyway, cancel } = textsOf(store);
    const buttons = [cancel, closeAnyway];
    const box = { title, message: uploadsEnd, buttons, owner: entrance };
    mayEndUploads = (await client.shell.messageBox(box).catch(() => -1)) === 1;
    if (mayEndUploads) await entrance.close();
    mayEndUploads = false;
  }

  function mayClose(page: PageName): boolean {
    if (isRoom(page)) {
      const { setting, question } = ROOM_GUARDS[page];
      if (!store.getSingleData(setting)) return true;
      windows.send(page, question);
      const window = windows.get(page);
      // Closed from the taskbar, it would ask where nobody sees it.
      if (window?.isMinimized()) client.follow(window.restore());
      return false;
    }
    if (page === 'entrance') {
      const entrance = windows.get(page);
      // The entrance waits behind an open class. Whoever has fetched it from the taskbar puts it back there.
      if (windows.get('bigClass')) {
        client.follow(entrance?.hide());
        return false;
      }
      if (entrance && mayEndUploads !== true && runningUploads(store).length > 0) {
        client.follow(askAboutUploads(entrance));
        return false;
      }
      // The browser would end with its last window, and the recording page with it.
      if (client.recordingUpload.isRunning) client.end('quit');
      return !client.recordingUpload.isRunning;
    }
    if (PAGES[page].subWindow) {
      print('info', `${page} 窗口即将销毁`);
      windows.send(page, 'closeRequest');
      return false;
    }
    return true;
  }

  const destroy = (page: PageName) => client.follow(windows.get(page)?.destroy());

  function afterRoom(page: keyof typeof ROOM_GUARDS): void {
    if (page === 'bigClass') {
      BIG_CLASS_CHILDREN.forEach(destroy);
      if (store.getSingleData('autoReport')) {
        print('info', '发送自动上报事件');
        windows.send('entrance', 'auto-report');
      }
    } else {
      destroy('imgViewer');
      destroy('h5Preview');
    }
    client.follow(windows.get('entrance')?.show());
    windows.send('entrance', 'reload');
  }

  windows.on('opened', (page, window) => window.setCloseGuard(() => mayClose(page)));
  windows.on('closed', (page) => {
    print('info', `${page} 窗口已销毁`);
    if (isRoom(page)) afterRoom(page);
    if (page === 'entrance') destroy('shareRecord');
    if (windows.isEmpty()) client.end('quit');
  });
}
