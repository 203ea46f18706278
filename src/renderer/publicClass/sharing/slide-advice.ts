import { LocalStore, ownAccount, SystemInfo } from '@foundation/settings';
import { answerOf } from '@foundation/ui';
import { isSlide } from './slide-shows';
import SlideAdvice from './SlideAdvice.vue';

/** Advises to show slides in full screen, until the teacher wants no more of this advice. */
export function adviseFullScreen(windowName: string): void {
  const key = `slideTips-${ownAccount()}` as const;
  if (LocalStore.getData(key)[key] || !isSlide(windowName, SystemInfo.isMac())) return;
  void answerOf<boolean>(SlideAdvice, () => ({})).then((isLast) => LocalStore.setData({ [key]: isLast }));
}
