import { useEventListener } from '@vueuse/core';
import { ref, type Ref } from 'vue';

type Lockable = ScreenOrientation & { lock?(orientation: 'landscape'): Promise<void> };

/** The picture alone, as large as the screen. Where the browser keeps its bars, as on some phones, it fills the page. */
export function useWholeScreen(player: Readonly<Ref<HTMLElement | null>>) {
  const isWhole = ref(false);

  async function enter(): Promise<void> {
    isWhole.value = true;
    try {
      await player.value?.requestFullscreen();
      await (screen.orientation as Lockable).lock?.('landscape');
    } catch {
      // The page turns the picture itself where the browser doesn't turn the page.
    }
  }
  function leave(): void {
    isWhole.value = false;
    if (document.fullscreenElement) void document.exitFullscreen();
  }
  useEventListener(document, 'fullscreenchange', () => !document.fullscreenElement && leave());
  useEventListener('keydown', ({ key }) => key === 'Escape' && leave());

  return { isWhole, toggle: () => void (isWhole.value ? leave() : enter()) };
}
