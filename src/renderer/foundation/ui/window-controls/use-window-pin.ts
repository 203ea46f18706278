import { ref } from 'vue';
import type { PageName } from '@common/pages';
import { t, type TextKey } from '../../language';
import { usePage } from '../../page';
import { LocalStore } from '../../settings';
import { toast } from '../toast/toast';

/** Of the page: its title bar may be made anew. */
const isTack = ref(false);

const WORDS = { pinned: 'c_stickyTopSucceed', free: 'c_stickyTopCancelled' } as const;

/** Whether the window stays above all others; each room remembers it. */
export function useWindowPin(
  name: PageName,
  roomId: string,
  words: Record<keyof typeof WORDS, TextKey> = WORDS,
) {
  const { ipc } = usePage();
  const key = `isAlwaysOnTop-${roomId}` as const;

  function setTack(): void {
    isTack.value = !isTack.value;
    toast.info(t(isTack.value ? words.pinned : words.free));
    ipc.setWindow('setAlwaysOnTop', { name, args: [isTack.value] });
    LocalStore.setData({ [key]: isTack.value });
  }
  if (LocalStore.getSingleData(key) === true && !isTack.value) setTack();

  return { isTack, setTack };
}
