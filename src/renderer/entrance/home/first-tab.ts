import { LocalStore } from '@foundation/settings';
import type { LessonService } from '../services/lesson-service';
import { Tabs, type Tab } from './tabs';

const STORED_TAB = 'sideBarActiveIndex';

export function rememberTab(tab: Tab): void {
  localStorage.setItem(STORED_TAB, String(tab));
}

/** The tab chosen last; for new users the first list that holds something, lives before lessons. */
export async function chooseFirstTab(lesson: LessonService): Promise<Tab> {
  const stored = localStorage.getItem(STORED_TAB);
  if (stored !== null) return Number(stored) === Tabs.CLASS ? Tabs.CLASS : Tabs.LIVE;
  const lives = await lesson.getPublicList(-1, 1, 10, '', LocalStore.getSingleData('unionId'));
  if (lives.total > 0) return Tabs.LIVE;
  const lessons = await lesson.getLessonList(2, -1, 1, 10, '');
  return lessons.total > 0 ? Tabs.CLASS : Tabs.LIVE;
}
