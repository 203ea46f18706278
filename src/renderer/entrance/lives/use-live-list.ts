import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue';
import type { LiveRecord } from '@common/records';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { toast, useLoad } from '@foundation/ui';
import { debounceFn } from '@foundation/utilities';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
import { ENDED, enteredKey } from './use-live-enter';

export const PAGE_SIZE = 12;
export const ALL_STATES = -1;
const TYPING_PAUSE_MS = 750;

export interface ListedLive extends LiveRecord {
  /** Entered from this client before, or over: no longer new. */
  isEnter: boolean;
}

/** The lives in which the user hosts or teaches, page by page. */
export function useLiveList() {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const lives = shallowRef<ListedLive[]>([]);
  const total = ref(0);
  const page = ref(1);
  const lessonState = ref(ALL_STATES);
  /** Text of the search box; the list follows after a pause. */
  const typed = ref('');
  let searchStr = '';
  let wanted = 1;

  function withEntered(list: LiveRecord[]): ListedLive[] {
    const entered = new Set(LocalStore.getSingleData('public_class_enter_arr'));
    return list.map((live) => ({ ...live, isEnter: live.state === ENDED || entered.has(enteredKey(live)) }));
  }

  async function getPublicList() {
    const { phone_number } = store.userInfo;
    const unionId = LocalStore.getSingleData('unionId');
    try {
      return await services.lesson.getPublicList(
        lessonState.value,
        wanted,
        PAGE_SIZE,
        searchStr,
        unionId,
        phone_number,
      );
    } catch (error) {
      ipc.consoleLog({ getPublicListError: error });
      const key = 'live_streaming_list_failure';
      publicClassReport({ key, topic: 'preStartLive:entrance', content: error });
      throw error;
    }
  }

  const { isLoading, failure, load } = useLoad(
    getPublicList,
    ({ lists, total: count }) => {
      lives.value = withEntered(lists);
      total.value = count;
      page.value = wanted;
    },
    () => {
      if (wanted === page.value || wanted === 1) {
        // Stale entries of another filter must not pass for the answer.
        lives.value = [];
        return;
      }
      toast.error(failure.value);
      failure.value = '';
    },
  );

  function handlePageChange(chosen: number): Promise<boolean> {
    wanted = chosen;
    return load();
  }

  function refresh(): void {
    searchStr = typed.value.trim();
    void handlePageChange(1);
  }

  function search(): void {
    if (typed.value.trim() !== searchStr) refresh();
  }

  watch(typed, debounceFn(search, TYPING_PAUSE_MS));
  watch(lessonState, refresh);
  // Lives have begun and ended while the computer slept.
  onScopeDispose(ipc.registerIpcEvent('screenReload', () => handlePageChange(page.value)));

  return {
    lives,
    total,
    page,
    lessonState,
    typed,
    /** A filter or search is active, so an empty list doesn't mean that there are no lives. */
    isNarrowed: computed(() => lessonState.value !== ALL_STATES || typed.value !== ''),
    isLoading,
    failure,
    search,
    refresh,
    handlePageChange,
  };
}
