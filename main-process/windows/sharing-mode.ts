import { wait } from '@common/wait';
import type { Bounds } from '@common/geometry';
import { WINDOW_SIZES } from '@common/window-sizes';
import type { ShellWindow } from '@platform/shell/contract';
import { BIG_CLASS_CHILDREN, type WindowManager } from './window-manager';

/** Minimum size during a screen share, when the big class shows only a strip of videos. */
const LEAST_WHILE_SHARING = { width: 120, height: 90 };
/** The class's page shows nothing by then: a hidden window comes back with its last picture. */
const EMPTY_AFTER_MS = 50;
const RESTORE_AFTER_MS = 300;
const SHOW_AFTER_MS = 1000;

const isMac = process.platform === 'darwin';

/**
 * Window layout during a screen share: the status bar becomes a window of its own, and the big class shrinks
 * to a strip of videos.
 */
export class SharingMode {
  private sharing = false;
  /** Bounds before the share, neither maximised nor in full screen; restored at its end. */
  private boundsBefore: Bounds | undefined;

  constructor(private readonly windows: WindowManager) {
    windows.on('closed', (page) => {
      if (page !== 'bigClass') return;
      this.sharing = false;
      this.boundsBefore = undefined;
    });
  }

  isOn(): boolean {
    return this.sharing;
  }

  async start(): Promise<void> {
    const { windows } = this;
    const room = windows.get('bigClass');
    const statusBar = windows.get('bigClassScreenShareStatusBar');
    if (!room || !statusBar) return;
    this.sharing = true;
    const barPlaced = windows.places.followClass('bigClassScreenShareStatusBar');
    // A window in full screen can be a maximised one below it. Both are asked for at once, ahead of the
    // bounds that the page sends next.
    await Promise.all([room.setFullScreen(false), room.unmaximize()]);
    // Another share can take the place of this one. At once: the faces' size comes next.
    this.boundsBefore ??= room.getBounds();
    await barPlaced;
    await statusBar.setParent(null);
    await statusBar.setAlwaysOnTop(true, 'screen-saver');
    await room.setMinimumSize(LEAST_WHILE_SHARING);
    await room.setResizable(false);
    room.send('screen-share', true);
    if (isMac) await this.tellChildren(true, null);
  }

  async quit(): Promise<void> {
    const { windows } = this;
    const room = windows.get('bigClass');
    const statusBar = windows.get('bigClassScreenShareStatusBar');
    const windowSelect = windows.get('bigClassScreenShareWindowSelect');
    if (!room || !statusBar || !windowSelect) return;
    this.sharing = false;
    const shownAgain = wait(SHOW_AFTER_MS);
    room.send('sizeChanges');
    await wait(EMPTY_AFTER_MS);
    await room.hide();

    await wait(RESTORE_AFTER_MS);
    if (room.isDestroyed()) return;
    await room.setMinimumSize(WINDOW_SIZES.bigClassLeast);
    await room.setResizable(true);
    await room.setBounds(this.boundsBefore ?? {});
    this.boundsBefore = undefined;
    await room.maximize();
    await statusBar.setParent(room);
    windowSelect.send('quit-screen-share');
    room.send('quit-screen-share');
    if (isMac) await this.tellChildren(false, room);

    await shownAgain;
    if (room.isDestroyed()) return;
    room.send('screen-share', false);
    await room.show();
    room.send('switch-record-Window');
  }

  /** macOS moves children with their parent, so they are on their own while it is small. */
  private async tellChildren(sharing: boolean, parent: ShellWindow | null): Promise<void> {
    for (const page of BIG_CLASS_CHILDREN) {
      const child = this.windows.get(page);
      await child?.setParent(parent);
      child?.send('screen-share', sharing);
    }
  }
}
