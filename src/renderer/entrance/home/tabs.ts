export const Tabs = { LIVE: 0, CLASS: 1, DRIVE: 2 } as const;
export type Tab = (typeof Tabs)[keyof typeof Tabs];

/** Methods of each tab's list that the course home calls (`defineExpose`). */
export interface LiveListHandle {
  /** The user has switched to the tab. */
  handleSidebarChange(): void;
  refresh(): void;
}
export interface BigClassListHandle {
  refresh(): void;
}
export interface FileDishHandle {
  reloadFileList(): void;
}

const STORED_TAB = 'sideBarActiveIndex';

/** The drive is not remembered: users open it for a single task. */
export function rememberTab(tab: Tab): void {
  localStorage.setItem(STORED_TAB, String(tab));
}

export function rememberedTab(): Tab | undefined {
  const stored = localStorage.getItem(STORED_TAB);
  if (stored === null) return undefined;
  return Number(stored) === Tabs.CLASS ? Tabs.CLASS : Tabs.LIVE;
}
