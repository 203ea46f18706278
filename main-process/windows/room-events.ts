import type { Size } from '@common/geometry';
import type { PageName } from '@common/pages';
import { WINDOW_SIZES } from '@common/window-sizes';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';
import { fitBigClass, resizeBigClass, resizePublicClass, sizeBesideOthers } from './geometry';
import { PAGES } from './page-table';

/** Debounce time after the last resize or move event. */
const REST_MS = 150;
/** Pages hear of a changed state when the system's animation is over. */
const ANIMATION_MS = 500;

type Status = 'restore' | 'minimize' | 'show' | 'hide';

const isMac = process.platform === 'darwin';

function later(window: ShellWindow, channel: string, ...values: unknown[]): void {
  setTimeout(() => window.send(channel, ...values), ANIMATION_MS);
}

function reportFocusAndFullScreen(window: ShellWindow): void {
  window.on('focus', () => window.send('focus', true));
  window.on('blur', () => window.send('focus', false));
  if (!isMac) {
    window.on('maximize', () => window.send('fullScreen', true));
    window.on('unmaximize', () => window.send('fullScreen'));
  }
}

function reportStatus(window: ShellWindow, statuses: Status[]): void {
  for (const status of statuses) window.on(status, () => later(window, 'change-window-status', status));
}

/** Restores the window's aspect ratio after each resize by the user. */
function keepRatio(client: Client, window: ShellWindow, rule: (before: Size, resized: Size) => Size): void {
  let last: Size = { width: 0, height: 0 };
  let rest: NodeJS.Timeout | undefined;

  function settle(): void {
    if (window.isMaximized() || window.isFullScreen() || window.isMinimized() || !window.isVisible()) return;
    const { width, height } = window.getContentBounds();
    // Skip unchanged sizes: rounding to whole pixels would shrink a window a little at each move.
    if (width === last.width && height === last.height) return;
    last = rule(last, { width, height });
    if (width !== last.width || height !== last.height) client.follow(window.setContentSize(last));
  }
  const move = () => {
    clearTimeout(rest);
    rest = setTimeout(settle, REST_MS);
  };
  for (const event of ['show', 'resize', 'move'] as const) window.on(event, move);
  window.on('closed', () => clearTimeout(rest));
}

const frameHeight = (window: ShellWindow) => window.getBounds().height - window.getContentBounds().height;

/** The largest page that the screen has room for. */
function roomOnScreen({ shell }: Client, window: ShellWindow): Size {
  const { width, height } = shell.primaryDisplay().workArea;
  return { width, height: height - frameHeight(window) };
}

function wireBigClass(client: Client, window: ShellWindow): void {
  reportFocusAndFullScreen(window);
  const { bigClass: usual, bigClassLeast: least } = WINDOW_SIZES;
  client.follow(
    window.setContentSize(fitBigClass(sizeBesideOthers(usual, least, roomOnScreen(client, window)))),
  );
  client.follow(window.center());
  if (isMac) {
    window.on('enter-full-screen', () => later(window, 'fullScreen', true));
    window.on('leave-full-screen', () => later(window, 'fullScreen'));
    window.on('resize', () => window.send('fullScreen'));
  }
  window.on('download', (download) => window.send('boardDownloadFinished', download));
  // While the screen is shared, the page itself sets the window's size.
  keepRatio(client, window, (before, resized) =>
    client.sharing.isOn() ? resized : resizeBigClass(before, resized),
  );
}

function wirePublicClass(client: Client, window: ShellWindow): void {
  reportFocusAndFullScreen(window);
  if (isMac) {
    window.on('enter-full-screen', () => later(window, 'fullScreen', true));
    window.on('leave-full-screen', () => later(window, 'fullScreen', false));
  }
  reportStatus(window, ['restore', 'minimize', 'show', 'hide']);
  const { publicClass: usual, publicClassLeast: least } = WINDOW_SIZES;
  const room = roomOnScreen(client, window);
  const isFitting = usual.width <= room.width && usual.height <= room.height;
  client.follow(window.setMinimumSize({ width: least.width, height: least.height + frameHeight(window) }));
  const size = isFitting ? usual : sizeBesideOthers(usual, least, room);
  // In its ratio from the start: the window would jump to it right after it has opened.
  client.follow(window.setContentSize(resizePublicClass({ width: 0, height: 0 }, size, room)));
  client.follow(window.center());
  if (!isFitting) client.follow(window.maximize());
  keepRatio(client, window, (before, resized) =>
    resizePublicClass(before, resized, roomOnScreen(client, window)),
  );
}

/** Reports window events to the rooms and keeps the aspect ratio of their windows. */
export function wireRoomWindows(client: Client): void {
  const { windows } = client;
  windows.on('opened', (page: PageName, window) => {
    if (page === 'bigClass') wireBigClass(client, window);
    else if (page === 'publicClass') wirePublicClass(client, window);
    else if (PAGES[page].parent === 'publicClass') reportStatus(window, ['show', 'hide']);
  });
}
