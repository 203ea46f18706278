/** Every window that the client can open, by page name. */
export const PAGE_NAMES = [
  'entrance',
  'bigClass',
  'bigClassMemberList',
  'bigClassInteraction',
  'bigClassScreenShareWindowSelect',
  'bigClassScreenShareStatusBar',
  'publicClass',
  'imgViewer',
  'screenCapture',
  'shareRecord',
  'h5Preview',
] as const;

export type PageName = (typeof PAGE_NAMES)[number];

/** Sub-windows of the big class. They mirror parts of its store and live as long as it does. */
export const SubWindowTable = {
  memberList: { name: 'bigClassMemberList', defaultCreate: false, isCreatedNotShow: true },
  interaction: { name: 'bigClassInteraction', defaultCreate: false, isCreatedNotShow: true },
  screenShareWindowSelect: {
    name: 'bigClassScreenShareWindowSelect',
    defaultCreate: false,
    isCreatedNotShow: false,
  },
  screenShareStatusBar: {
    name: 'bigClassScreenShareStatusBar',
    defaultCreate: false,
    isCreatedNotShow: true,
  },
} as const satisfies Record<string, { name: PageName; defaultCreate: boolean; isCreatedNotShow: boolean }>;

export type SubWindowName = (typeof SubWindowTable)[keyof typeof SubWindowTable]['name'];

/**
 * Window titles. The recording window finds the class by its title and the screen-share lists leave
 * the client's own windows out by theirs, so nobody spells them a second time.
 */
export const WINDOW_TITLES = { default: 'Brinvo助手', publicClass: 'Live-Brinvo助手' } as const;

export const CLIENT_VERSION = '1.10.15';

/** `bigClass` → `createBigClass` */
export type CreateChannel = `create${Capitalize<PageName>}`;

export function createChannelOf(page: PageName): CreateChannel {
  return `create${page[0]!.toUpperCase()}${page.slice(1)}` as CreateChannel;
}
