import { defineAsyncComponent } from 'vue';

export const Tabs = { LIVE: 0, CLASS: 1, DRIVE: 2 } as const;
export type Tab = (typeof Tabs)[keyof typeof Tabs];

/** What the course home calls on the list of each tab (`defineExpose`). */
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

export const PublicList = defineAsyncComponent(() => import('../lives/PublicList.vue'));
export const BigClassList = defineAsyncComponent(() => import('../lessons/BigClassList.vue'));
export const FileDish = defineAsyncComponent(() => import('../drive/FileDish.vue'));
