import { defineAsyncComponent } from 'vue';
import { rememberedTab, Tabs } from './tabs';

const loadPublicList = () => import('../lives/PublicList.vue');
const loadBigClassList = () => import('../lessons/BigClassList.vue');

export const PublicList = defineAsyncComponent(loadPublicList);
export const BigClassList = defineAsyncComponent(loadBigClassList);
export const FileDish = defineAsyncComponent(() => import('../drive/FileDish.vue'));

/** The course home with the list that opens first, before anybody shows them. */
export function preloadCourseHome(): void {
  void import('./CourseHome.vue');
  void (rememberedTab() === Tabs.CLASS ? loadBigClassList() : loadPublicList());
}
