import { useEventListener, useTimeoutFn } from '@vueuse/core';
import { ref, type Ref } from 'vue';

/** Without a movement of the pointer the buttons leave the picture. */
const REST_MS = 4000;

type Lockable = ScreenOrientation & { lock?(orientation: 'landscape'): Promise<void> };

/** The picture alone, as large as the screen. Where the browser keeps its bars, as on some phones, it fills the page. */
export function useWholeScreen(player: Readonly<Ref<HTMLElement | null>>) {
  const isWhole = ref(false);
  const hasButtons = ref(true);
  const rest = useTimeoutFn(() => (hasButtons.value = !isWhole.value), REST_MS, { immediate: false });
  function wake(): void {
    hasButtons.value = true;
    rest.start();
  }
  useEventListener(player, ['pointermove', 'pointerdown', 'focusin'], wake);

  async function enter(): Promise<void> {
    isWhole.value = true;
    wake();
    try {
      await player.value?.requestFullscreen();
      await (screen.orientation as Lockable).lock?.('landscape');
    } catch {
      // The page turns the picture itself where the browser doesn't turn the page.
    }
  }
  function leave(): void {
    isWhole.value = false;
    wake();
    if (document.fullscreenElement) void document.exitFullscreen();
  }
  useEventListener(document, 'fullscreenchange', () => !document.fullscreenElement && leave());
  useEventListener('keydown', ({ key }) => key === 'Escape' && leave());

  return { isWhole, hasButtons, toggle: () => void (isWhole.value ? leave() : enter()) };
}
