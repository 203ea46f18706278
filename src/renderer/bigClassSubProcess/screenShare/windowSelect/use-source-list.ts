/*
 * Holds the sources that the class reports, and which one is selected. `getScreenList` asks for
 * them and starts a wait of five seconds. The answer comes in through `showSources`, which ends
 * the wait; without one, `fail` tells the class and the caller. `isLoading` separates the answer
 * to a request, which settles the selection anew, from later lists, which only replace a selection
 * that has disappeared.
 */
import { computed, onScopeDispose, ref, shallowRef, type Ref } from 'vue';
import { OpenWindowFrom, subWindowIpc as ipc } from '@classroom/bridge';
import { desktopsOf, windowsOf } from '@foundation/ui/display/source-lists';
import type { ScreenSource } from '@platform/av-engine';

const PATIENCE_MS = 5000;

interface Opening {
  mode: Readonly<Ref<string>>;
  from: Readonly<Ref<OpenWindowFrom | undefined>>;
  onFailed(): void;
}

/** The screens and windows of this machine, and which of them is chosen. */
export function useSourceList({ mode, from, onFailed }: Opening) {
  const sources = shallowRef<readonly ScreenSource[]>([]);
  const selectedId = ref('');
  /** The source that was confirmed last. */
  const lastId = ref('');
  const isLoading = ref(true);

  const allDesktops = computed(() => desktopsOf(sources.value));
  const desktops = computed(() =>
    mode.value === 'multi' ? allDesktops.value.slice(0, 1) : allDesktops.value,
  );
  const windows = computed(() => windowsOf(sources.value, lastId.value));

  // Before the first list there is no desktop to take, so '1' stands in until `showSources`
  // selects again.
  const selectDesktop = () => void (selectedId.value = desktops.value[0]?.sourceId ?? '1');
  const isWindow = (id: string) => windows.value.some(({ sourceId }) => sourceId === id);
  const isShown = (id: string) => isWindow(id) || desktops.value.some(({ sourceId }) => sourceId === id);

  let patience: ReturnType<typeof setTimeout> | undefined;
  const stopWaiting = () => clearTimeout(patience);

  function getScreenList(): void {
    isLoading.value = true;
    // One wait at a time: an older timer would report a failure during the newer request.
    stopWaiting();
    patience = setTimeout(fail, PATIENCE_MS);
    ipc.notifyBigClassRenderer('get-screen-list');
  }

  function fail(): void {
    ipc.consoleLog('Screen share: there is no list of sources');
    ipc.notifyBigClassRenderer('get-screen-list-failed');
    onFailed();
  }

  /**
   * Whether there is anything to choose from. Lists with newer thumbnails come by themselves and leave the
   * choice alone.
   */
  function showSources(list: readonly ScreenSource[] = []): boolean {
    stopWaiting();
    if (list.length === 0) {
      // An empty list is a failure only as the answer to a request. Later on it is ignored, and
      // the sources shown before remain.
      if (isLoading.value) fail();
      return false;
    }
    // Has to come first, as `isWindow` and `isShown` look into these sources.
    sources.value = list;
    if (isLoading.value) {
      const isFresh = from.value === OpenWindowFrom.leftBar;
      if (lastId.value && !isFresh) selectedId.value = lastId.value;
      // Only a window is taken up again. If the last source was the second screen, or a window
      // that is gone, the first screen is selected.
      if (!isWindow(selectedId.value)) selectDesktop();
    } else if (!isShown(selectedId.value)) selectDesktop();
    isLoading.value = false;
    return true;
  }

  onScopeDispose(stopWaiting);
  return {
    allDesktops,
    desktops,
    windows,
    selectedId,
    lastId,
    isLoading,
    selectDesktop,
    isWindow,
    getScreenList,
    showSources,
    stopWaiting,
  };
}
