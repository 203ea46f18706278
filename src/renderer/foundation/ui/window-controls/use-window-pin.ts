import { ref } from 'vue';
import type { PageName } from '@common/pages';
import { t } from '../../language';
import { usePage } from '../../services';
import { LocalStore } from '../../settings';
import { toast } from '../toast/toast';

/** Of the page: its title bar may be made anew. */
const isTack = ref(false);

/** Whether the window stays above all others; each room remembers it. */
export function useWindowPin(name: PageName, roomId: string) {
  const { ipc } = usePage();
  const key = `isAlwaysOnTop-${roomId}` as const;

  function setTack(): void {
    isTack.value = !isTack.value;
    toast.info(t(isTack.value ? 'c_stickyTopSucceed' : 'c_stickyTopCancelled'));
    ipc.setWindow('setAlwaysOnTop', { name, args: [isTack.value] });
    LocalStore.setData({ [key]: isTack.value });
  }
  if (LocalStore.getSingleData(key) === true && !isTack.value) setTack();

  return { isTack, setTack };
}
