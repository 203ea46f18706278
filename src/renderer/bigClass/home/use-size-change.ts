import { useEventListener } from '@vueuse/core';
import { onScopeDispose, ref, watch } from 'vue';
import { useScreenShareModule } from '@classroom/store';
import { WINDOW_SIZES } from '@common/window-sizes';
import { useClassroom } from '../page';

const LONGEST_MS = 3000;

/**
 * True while the room of a share that begins, ends or gets another source is laid out for another size than its
 * window has: it shows nothing then.
 */
export function useSizeChange() {
  const { ipc } = useClassroom();
  const share = useScreenShareModule();
  const isChanging = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  function finish(): void {
    clearTimeout(timer);
    isChanging.value = false;
  }

  function begin(): void {
    clearTimeout(timer);
    isChanging.value = true;
    timer = setTimeout(finish, LONGEST_MS);
  }

  watch(() => share.getIsSelfScreenSharing, begin);
  useEventListener(window, 'resize', () => {
    if (!share.getIsSelfScreenSharing) return;
    if (innerHeight < WINDOW_SIZES.bigClassLeast.height / 2) finish();
    // The browser asks for another source, as long as the user likes.
    else if (!isChanging.value) isChanging.value = true;
  });
  const stops = [
    ipc.registerIpcEvent('sizeChanges', begin),
    ipc.registerIpcEvent('screen-share', (isSharing) => isSharing || finish()),
  ];
  onScopeDispose(() => {
    clearTimeout(timer);
    stops.forEach((stop) => stop());
  });
  return isChanging;
}
