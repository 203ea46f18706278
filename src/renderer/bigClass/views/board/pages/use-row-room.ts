import { useMutationObserver, useResizeObserver } from '@vueuse/core';
import { ref, type Ref } from 'vue';

/** Less than a page's small picture is of no use. */
const LEAST_PX = 120;

/** Whether the row of pages has room between the other parts of its strip. */
export function useRowRoom(strip: Readonly<Ref<HTMLElement | null>>) {
  const hasRoom = ref(true);

  function measure(): void {
    const row = strip.value?.querySelector('.page-row');
    if (!strip.value || !row) return;
    const others = [...strip.value.children].filter((part) => part !== row) as HTMLElement[];
    const gap = parseFloat(getComputedStyle(strip.value).columnGap) || 0;
    const taken = others.reduce((sum, { offsetWidth }) => sum + offsetWidth + gap, 0);
    hasRoom.value = strip.value.clientWidth - taken >= Math.min(LEAST_PX, row.scrollWidth);
  }
  useResizeObserver(strip, measure);
  useMutationObserver(strip, measure, { childList: true, subtree: true, characterData: true });
  return hasRoom;
}
