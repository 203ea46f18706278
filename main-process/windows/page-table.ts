import type { Size } from '@common/geometry';
import { WINDOW_TITLES, type PageName } from '@common/pages';
import { WINDOW_SIZES } from '@common/window-sizes';
import type { WindowOptions } from '@platform/shell/contract';
import { SILENCE_PLAYER } from '../h5-preview/silence-player';

interface PageEntry {
  title: string;
  /** Options that this shell cannot follow stand here too; another may. */
  windowConfig: Omit<WindowOptions, 'title' | 'page'>;
  maximize?: boolean;
  subWindow?: boolean;
  parent?: 'bigClass' | 'publicClass';
  /** Stays hidden after its creation. */
  hide?: boolean;
  /** Shown when its page is ready, not at once. */
  whiteScreenOptimize?: boolean;
  /** Content size of the kind "big". */
  bigWindow?: Size;
  /** On macOS copy, paste, cut and select all are shortcuts of the window. */
  macShortcut?: boolean;
}

const DARK = '#30323d';

const least = ({ width, height }: Size) => ({ minWidth: width, minHeight: height });

/** Floats over the big class in one fixed size. */
const BIG_CLASS_CHILD = { subWindow: true, parent: 'bigClass' } as const;
const FIXED = {
  frame: false,
  resizable: false,
  fullscreenable: false,
  maximizable: false,
  backgroundColor: DARK,
} as const;

export const PAGES: Record<PageName, PageEntry> = {
  entrance: {
    title: WINDOW_TITLES.default,
    windowConfig: { ...WINDOW_SIZES.entrance, resizable: false },
    bigWindow: WINDOW_SIZES.entranceBig,
    macShortcut: true,
  },
  bigClass: {
    title: WINDOW_TITLES.default,
    windowConfig: {
      ...WINDOW_SIZES.bigClass,
      ...least(WINDOW_SIZES.bigClassLeast),
      frame: false,
      backgroundColor: DARK,
      useContentSize: true,
    },
    maximize: true,
    macShortcut: true,
  },
  bigClassMemberList: {
    title: '班课成员列表',
    windowConfig: { ...WINDOW_SIZES.memberList, ...FIXED },
    ...BIG_CLASS_CHILD,
    macShortcut: true,
  },
  bigClassInteraction: {
    title: '班课讨论区',
    windowConfig: { ...WINDOW_SIZES.interaction, ...FIXED },
    ...BIG_CLASS_CHILD,
    macShortcut: true,
  },
  bigClassScreenShareWindowSelect: {
    title: '班课屏幕共享窗口选择',
    windowConfig: { ...WINDOW_SIZES.windowSelect, ...FIXED },
    ...BIG_CLASS_CHILD,
  },
  bigClassScreenShareStatusBar: {
    title: '班课屏幕分享状态栏',
    windowConfig: {
      ...WINDOW_SIZES.statusBar,
      ...FIXED,
      hasShadow: false,
      transparent: true,
      minimizable: false,
      // Where a system can't show through it, it is dark like the bar.
      backgroundColor: '#0030323d',
      alwaysOnTop: true,
      focusable: false,
      enableLargerThanScreen: true,
    },
    ...BIG_CLASS_CHILD,
  },
  publicClass: {
    title: WINDOW_TITLES.publicClass,
    windowConfig: {
      ...WINDOW_SIZES.publicClass,
      ...least(WINDOW_SIZES.publicClassLeast),
      frame: false,
    },
    macShortcut: true,
  },
  imgViewer: {
    title: '图片预览',
    windowConfig: {
      ...WINDOW_SIZES.imgViewer,
      ...least(WINDOW_SIZES.imgViewer),
      backgroundColor: '#00000000',
      transparent: true,
      resizable: false,
      frame: false,
    },
    subWindow: true,
    parent: 'publicClass',
    hide: true,
  },
  screenCapture: { title: '截屏', windowConfig: { frame: false, overlay: true, backgroundColor: '#000000' } },
  shareRecord: { title: 'ShareRecord', windowConfig: { hiddenPage: true } },
  h5Preview: {
    title: '直播间预览',
    windowConfig: {
      ...WINDOW_SIZES.h5Preview,
      ...least(WINDOW_SIZES.h5PreviewLeast),
      maxWidth: WINDOW_SIZES.h5Preview.width,
      frame: false,
      maximizable: false,
      frameScript: SILENCE_PLAYER,
      // Students see lives in the app on their phones.
      frameUserAgent:
        'Mozilla/5.0 (iPhone; CPU iPhone OS 12_4_9 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/12.1.2 Mobile QuorvoLiveClient Safari/604.1',
    },
  },
};
