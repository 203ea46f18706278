import { computed, watch } from 'vue';
import type { Toast } from './notice';

/**
 * A notice that has been on the screen this long counts as read, and doesn't come back: "camera off" would be wrong
 * after "camera on". Nobody misses a warning for it.
 */
const READ_MS = { success: 400, info: 400, warning: 1500, error: 1500 };

/**
 * Where there is room for one toast they take turns: the newest first, but what waits for an answer after those that
 * go by themselves. The others' time stands still, so none ends unseen.
 */
export function useTurns(toasts: () => readonly Toast[], isForOne: () => boolean) {
  const front = computed(() => toasts().findLast((toast) => toast.goesByItself) ?? toasts().at(-1));
  const shown = computed(() => (isForOne() && front.value ? [front.value] : toasts()));
  const others = computed(() => toasts().filter((toast) => !shown.value.includes(toast)));

  let since = 0;
  watch(
    [shown, others],
    ([nowShown, hidden], [before = []]) => {
      const shownForMs = performance.now() - since;
      const isNew = (toast: Toast) => !before.includes(toast);
      if (nowShown.some(isNew)) since = performance.now();
      nowShown.filter(isNew).forEach((toast) => toast.startTimer());
      for (const toast of hidden) {
        toast.stopTimer();
        const isRead = !isNew(toast) && !toast.options.untilSeen && shownForMs >= READ_MS[toast.type];
        if (isRead && toast.goesByItself && !toast.options.button) toast.close();
      }
    },
    { immediate: true },
  );
  return { shown, waiting: computed(() => others.value.length) };
}
