import { useEventListener } from '@vueuse/core';
import { onScopeDispose, ref, watch } from 'vue';
import { useScreenShareModule } from '@classroom/store';
import { WINDOW_SIZES } from '@common/window-sizes';
import { useClassroom } from '../page';

const LONGEST_MS = 3000;

/**
 * True while the room of a share that begins or ends is laid out for another size than its window has: it shows
 * nothing then.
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
    const isStrip = innerHeight < WINDOW_SIZES.bigClassLeast.height / 2;
    if (share.getIsSelfScreenSharing && isStrip) finish();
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
