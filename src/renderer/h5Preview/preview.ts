import { computed, onScopeDispose, ref } from 'vue';
import { BridgeBase } from '@foundation/bridge';

/** The header's side of the preview: where its frame is, and where it is sent. */
export function usePreview() {
  const ipc = new BridgeBase();
  const live = ref({ url: '', aliveId: '', isMac: false });
  /** Where the frame is sent; a new `visit` sends it there even when it was sent there before. */
  const address = ref('');
  const visit = ref(0);
  /** Where the frame has got to by itself. */
  const loaded = ref('');
  const isPinned = ref(false);

  function go(to: string): void {
    address.value = to;
    visit.value += 1;
    loaded.value = '';
  }

  onScopeDispose(
    ipc.registerIpcEventOnce('load-h5-preview', (given) => {
      live.value = given;
      go(given.url);
    }),
  );
  onScopeDispose(ipc.registerIpcEvent('h5-preview-loaded', (at) => void (loaded.value = at)));

  const hasFailed = computed(() => loaded.value.startsWith('chrome-error:'));

  return {
    isMac: computed(() => live.value.isMac),
    address,
    visit,
    isPinned,
    hasFailed,
    isLoading: computed(() => !loaded.value),
    /** The student's page leads elsewhere too. */
    isElsewhere: computed(
      () =>
        Boolean(loaded.value) && !hasFailed.value && !loaded.value.includes(`alive/${live.value.aliveId}`),
    ),
    back: () => go(live.value.url),
    refresh: () => go(hasFailed.value ? address.value : loaded.value || address.value),
    pin() {
      isPinned.value = !isPinned.value;
      ipc.send('top-h5Preview', isPinned.value);
    },
    close: () => ipc.send('close-h5Preview'),
  };
}
