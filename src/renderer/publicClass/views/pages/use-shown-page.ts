import { computed } from 'vue';
import { usePublicClass } from '../../page';
import { usePictureModule } from '../../store';

/** The page that viewers see. The whiteboard turns at once, and the server's record of it follows. */
export function useShownPage() {
  const { shown } = usePublicClass().services.board;
  const picture = usePictureModule();
  return computed(() => {
    const { page, seen } = picture;
    if (!page || seen?.kind !== page.kind) return undefined;
    return page.fileId === shown.fileId ? { ...page, index: shown.index } : page;
  });
}
