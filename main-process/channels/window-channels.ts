/*
 * Turns messages that name a page into operations on that page's window. Simple operations and the
 * create channels are generated from lists; closing, showing and placing have handlers of their
 * own, because their steps depend on each other. A window that is not there is mostly skipped
 * through optional chaining, so callers need not know what is open. Closing may be refused, so
 * code that follows a close first looks whether the window has really gone.
 */
import { wait } from '@common/wait';
import type { WindowOperation, WindowQuestion } from '@common/channels';
import { createChannelOf, PAGE_NAMES, type PageName } from '@common/pages';
import type { Client } from '../client';
import { PAGES } from '../windows/page-table';
import { BIG_CLASS_CHILDREN } from '../windows/window-manager';
import type { ChannelPart, MessageHandlers } from '../channel-part';

const REOPEN_AFTER_MS = 500;
const PARENT_RESTORE_MS = 100;

/**
 * Each name is both a channel and the method called on the window, so an entry must exist under
 * that name in both places.
 */
const OPERATIONS = ['minimize', 'restore', 'maximize', 'unmaximize', 'setFullScreen'] as const;

/**
 * The question comes from a page and is used as a method name, so this list limits at run time
 * what can be called.
 */
const QUESTIONS: readonly WindowQuestion[] = [
  'isFullScreen',
  'isMaximized',
  'isMinimized',
  'isVisible',
  'isAlwaysOnTop',
];

/** Opening, closing, moving and asking windows by their page's name. */
export function windowChannels(client: Client): ChannelPart {
  const { windows, sharing, store, print } = client;

  // One create channel for each page name. The page table decides whether it opens as a sub-window
  // or a window of its own.
  const createChannels: MessageHandlers = Object.fromEntries(
    PAGE_NAMES.map((page) => [
      createChannelOf(page),
      (_sender: unknown, argument: unknown) =>
        PAGES[page].subWindow
          ? windows.createSubWindow(page, argument)
          : windows.createWindow(page, argument),
    ]),
  );

  const operations: MessageHandlers = Object.fromEntries(
    OPERATIONS.map((operation) => [
      operation,
      (_sender: unknown, { name, args }: WindowOperation) => {
        print('info', `[registerWindowEvents] ${operation} ${name}`);
        // Missing arguments become `false`, so `setFullScreen` without any is called with `false`.
        return windows.get(name)?.[operation](Boolean(args?.[0]));
      },
    ]),
  );

  /** A refused close leaves the window where it is; then there is nothing to open again. */
  async function reopen(page: PageName): Promise<void> {
    await wait(REOPEN_AFTER_MS);
    // Looked at only after the wait, because the window may still be there or another may have
    // taken its place meanwhile.
    if (windows.isFree(page)) await windows.createWindow(page, 'entrance');
  }

  return {
    messages: {
      ...createChannels,
      ...operations,

      async close(_sender, { name, type }) {
        // The close has to be finished before `reopen` starts counting its delay.
        await windows.get(name)?.close();
        if (type === 'reload') await reopen(name);
      },
      resizeWindow: (_sender, page, kind) => windows.resize(page, kind),
      setAlwaysOnTop: (_sender, { name, args = [] }) =>
        windows.get(name)?.setAlwaysOnTop(Boolean(args[0]), 'screen'),

      async alwaysOnTopWindow(_sender, { key, flag }) {
        // Takes the flag from the whole group first, so at most one of these windows ends up on
        // top. With `flag` false, none does.
        for (const page of [...BIG_CLASS_CHILDREN, 'bigClass'] as const) {
          await windows.get(page)?.setAlwaysOnTop(false);
        }
        await windows.get(key)?.setAlwaysOnTop(flag, 'screen');
      },

      // Queue both operations at once, so that a following request to hide the window comes after them.
      async displayWindow(_sender, page, show, bounds) {
        const window = windows.get(page);
        // Bounds are used only when showing; a request to hide ignores them.
        const placed = show && bounds ? windows.places.placeOwn(page, bounds) : undefined;
        await Promise.all([placed, show ? window?.show() : window?.hide()]);
        // The sub-windows are placed again once the room has been shown or hidden, hence after the
        // wait above.
        if (page === 'bigClass') await windows.placeAgain();
      },

      async bigClassDisplayWindow(_sender, page, { type, data } = {}) {
        const window = windows.get(page);
        if (!window || !type) return;
        // Read before anything is awaited, so that `toggle` goes by the state at the time of the
        // message.
        const wasOpen = windows.isOpen(page);
        // An open window with `toggle` gives false and is hidden; a closed one gives true. Any
        // type other than `toggle` and `show` hides.
        const isShowing = type === 'toggle' ? !wasOpen : type === 'show';
        const parent = windows.get('bigClass');
        // A minimized room is restored first and given a moment, so that the sub-window is placed
        // against a parent that is back on the screen.
        if (isShowing && parent?.isMinimized()) {
          await parent.restore();
          await wait(PARENT_RESTORE_MS);
        }
        // Hidden ones too: their next `displayWindow` may name no place.
        const placed = isShowing || !wasOpen ? windows.places.placeSubWindow(page, data) : undefined;
        // An open window that is being hidden keeps its place: `placed` is `undefined` then, and
        // only `display` is waited for.
        await Promise.all([placed, windows.display(page, isShowing)]);
        // Its neighbour may have been on its way to the same place.
        if (isShowing) await windows.placeAgain();
      },
      makeRoom: (_sender, isWanted) => windows.makeRoom(isWanted),

      setWindowBounds: (_sender, { windowName, bounds }) => windows.places.placeOwn(windowName, bounds),
      focusWindow: (_sender, page) => windows.get(page)?.focus(),
      'big-class-screen-share-start': () => sharing.start(),
      'big-class-screen-share-quit': () => sharing.quit(),

      // The class and the picture viewer are only hidden and can come back, whereas the preview is
      // closed.
      async hidePublicClass() {
        await windows.get('publicClass')?.hide();
        await windows.get('imgViewer')?.hide();
        await windows.get('h5Preview')?.close();
      },
      async restorePubilcClass() {
        const window = windows.get('publicClass');
        if (window?.isMinimized()) await window.restore();
      },
      async closePublicClass(_sender, type) {
        store.clearData('privateKey');
        await windows.get('publicClass')?.close();
        // If the class refused to close, its composer may still need the pictures, so they are
        // kept.
        if (windows.get('publicClass')) return;
        // Cleared before reopening, so that pictures of the new class are not deleted.
        await client.composerPictures.clear();
        if (type === 'reload') await reopen('publicClass');
      },

      kickedOutTip: () => windows.send('entrance', 'kickedOutTip'),
      updatedAssistantTip: () => windows.send('entrance', 'updatedAssistantTip'),
    },

    requests: {
      windowInfo(_sender, page, question) {
        // A question outside the list and a page without a window both give `undefined`, which a
        // page can tell apart from `false`.
        return QUESTIONS.includes(question) ? windows.get(page)?.[question]() : undefined;
      },
    },
  };
}
