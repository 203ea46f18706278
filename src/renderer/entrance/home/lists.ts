import { defineAsyncComponent } from 'vue';
import { rememberedTab, Tabs } from './tabs';

const loadPublicList = () => import('../lives/PublicList.vue');
const loadBigClassList = () => import('../lessons/BigClassList.vue');

export const PublicList = defineAsyncComponent(loadPublicList);
export const BigClassList = defineAsyncComponent(loadBigClassList);
export const FileDish = defineAsyncComponent(() => import('../drive/FileDish.vue'));

/** Preloads the code of the course home and of the list that opens first. */
export function preloadCourseHome(): void {
  void import('./CourseHome.vue');
  void (rememberedTab() === Tabs.CLASS ? loadBigClassList() : loadPublicList());
}
