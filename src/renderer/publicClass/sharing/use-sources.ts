import { onScopeDispose, shallowRef } from 'vue';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { desktopsOf, windowsOf } from '@foundation/ui/display/source-lists';
import { throttle } from '@foundation/utilities/rate-limits';
import type { ScreenSource } from '@platform/av-engine';
import { usePublicClass } from '../page';

const REFRESH_PAUSE_MS = 500;

interface NamedSource {
  source: ScreenSource;
  name: string;
}

/** Screens and windows that can be shared, with their pictures of the last look. */
export function useSources() {
  const { screen } = usePublicClass().services.quorvoTrtc;
  const sources = shallowRef<NamedSource[]>([]);
  let awaitsPictures = false;

  function read(): void {
    const all = screen.getSources();
    sources.value = [
      ...desktopsOf(all).map((source, index) => ({ source, name: `${t('l_shareFullscreen')}${index + 1}` })),
      ...windowsOf(all).map((source) => ({ source, name: source.sourceName })),
    ];
  }

  function list(): void {
    awaitsPictures = true;
    read();
  }

  // Each look makes newer pictures: only the first ones after a refresh are taken.
  onScopeDispose(
    screen.on('sourcesRefreshed', () => {
      if (!awaitsPictures) return;
      awaitsPictures = false;
      read();
    }),
  );

  const refresh = throttle(() => {
    list();
    toast.success(t('l_windowListRefreshed'));
  }, REFRESH_PAUSE_MS);

  return { sources, list, refresh };
}
