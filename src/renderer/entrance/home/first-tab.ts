import { LocalStore } from '@foundation/settings';
import type { LessonService } from '../services/lesson-service';
import { rememberedTab, Tabs, type Tab } from './tabs';

/** The tab chosen last; for new users the first list that holds something, lives before lessons. */
export async function chooseFirstTab(lesson: LessonService): Promise<Tab> {
  const remembered = rememberedTab();
  if (remembered !== undefined) return remembered;
  const lives = await lesson.getPublicList(-1, 1, 10, '', LocalStore.getSingleData('unionId'));
  if (lives.total > 0) return Tabs.LIVE;
  const lessons = await lesson.getLessonList(2, -1, 1, 10, '');
  return lessons.total > 0 ? Tabs.CLASS : Tabs.LIVE;
}
