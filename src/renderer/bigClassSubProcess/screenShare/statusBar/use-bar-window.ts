import { useEventListener } from '@vueuse/core';
import { computed, nextTick, onScopeDispose, ref, watch, type Ref } from 'vue';
import { subWindowIpc as ipc } from '@classroom/bridge';
import { barBounds, type LongToast } from './bar-bounds';
import type { BarNotices } from './use-bar-notices';

const SELF = 'bigClassScreenShareStatusBar';
/** The class window has shrunk by then. */
const FIRST_SHOW_MS = 600;
const FOLD_MS = 3000;
/** Who rests the pointer on the bar may read, or be about to press. */
const REST_FOLD_MS = 10_000;

/** Keyboard focus in the bar keeps it open, wherever the pointer is. */
const hasKeyboard = () =>
  document.hasFocus() && document.querySelector('main:focus-visible, main :focus-visible') !== null;

/** The bar's window: out of the way while nobody needs it, and as high as what it shows. */
export function useBarWindow(
  isRunning: Readonly<Ref<boolean>>,
  { notice, longToasts, holdHands }: Pick<BarNotices, 'notice' | 'longToasts' | 'holdHands'>,
) {
  const isOpened = ref(false);
  /** The question whether the class goes on needs the room, too, and so does a lost connection. */
  const isUnfolded = computed(() => isOpened.value || longToasts.delayTipState || longToasts.cutOffState);

  /** The window can come onto another screen. */
  const screenWidth = ref(screen.width);
  useEventListener(screen as Screen & EventTarget, 'change', () => (screenWidth.value = screen.width));

  const bounds = computed(() => {
    const names = Object.keys(longToasts) as LongToast[];
    const shown = names.filter((name) => longToasts[name]);
    return barBounds(
      { isUnfolded: isUnfolded.value, toast: notice.value.message, longToasts: shown },
      screenWidth.value,
    );
  });
  let isShown = false;
  watch(bounds, (next) => isShown && ipc.setWindowBounds(SELF, next));

  let foldTimer: ReturnType<typeof setTimeout> | undefined;
  let showTimer: ReturnType<typeof setTimeout> | undefined;
  const stopFolding = () => clearTimeout(foldTimer);

  function fold(): void {
    isOpened.value = hasKeyboard();
    holdHands(false);
  }

  function foldLater(delay = FOLD_MS): void {
    stopFolding();
    if (isRunning.value) foldTimer = setTimeout(fold, delay);
  }

  /** Under a pointer at rest it folds, too: a window that moves away from it hears of no "mouseleave". */
  function unfold(): void {
    if (isRunning.value) isOpened.value = true;
    foldLater(REST_FOLD_MS);
  }

  function show(): void {
    isOpened.value = true;
    showTimer = setTimeout(() => {
      isShown = true;
      ipc.setDisplayWindow(SELF, true, bounds.value);
    }, FIRST_SHOW_MS);
  }

  function stopTimers(): void {
    stopFolding();
    clearTimeout(showTimer);
  }

  async function hide(): Promise<void> {
    isShown = false;
    stopTimers();
    await nextTick();
    ipc.setDisplayWindow(SELF, false);
    isOpened.value = false;
  }

  onScopeDispose(stopTimers);
  return { isUnfolded, foldLater, unfold, show, hide };
}
