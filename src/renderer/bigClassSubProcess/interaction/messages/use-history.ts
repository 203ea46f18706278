import { ref, toRaw, watch, type Ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ChatMessageStates as States } from '@classroom/constants';
import { useStudentModule } from '@classroom/store';
import { askClass, useDiscussionPage } from '../page';

/** Longer than the class waits for the server. */
const PATIENCE_MS = 15_000;

/** Older messages, page by page: whenever the beginning of the list comes into view, or on request. */
export function useHistory(isStartInView: Readonly<Ref<boolean>>) {
  const { ipc } = useDiscussionPage();
  const chat = useStudentModule();
  const isLoading = ref(false);
  const hasMore = ref(true);
  const hasFailed = ref(false);
  /** The list is long enough to have an end worth telling of. */
  const hasPages = ref(false);

  function load(): void {
    if (isLoading.value || !hasMore.value) return;
    isLoading.value = true;
    const messages = toRaw(chat.allMsgList).filter((line) => 'realId' in line);
    const oldest =
      messages.find((one) => one.interact_id) ??
      messages.find((one) => one.state === States.SENT || one.state === States.INITIAL);
    // The newest page comes first, even when some of it has arrived already.
    const isFirst = !hasPages.value && !messages.some((one) => one.interact_id);
    askClass({ actionType: 'getHistoryMsg', data: isFirst ? undefined : oldest });
  }

  endWithScope(
    ipc.registerIpcEvent('getHistoryMsgFinish', (page) => {
      hasMore.value = page.hasMore;
      hasPages.value ||= page.hasMore;
      isLoading.value = false;
      hasFailed.value = false;
    }),
    ipc.registerIpcEvent('getHistoryMsgError', fail),
  );

  function fail(): void {
    isLoading.value = false;
    hasFailed.value = true;
  }
  /** A class page that is loaded anew meanwhile never answers. */
  watch(isLoading, (isBusy, _before, onCleanup) => {
    if (!isBusy) return;
    const timer = setTimeout(fail, PATIENCE_MS);
    onCleanup(() => clearTimeout(timer));
  });

  /** Old messages make room for new ones; the server still has them. */
  watch(
    () => chat.allMsgList.length,
    (count, before) => {
      if (count < before) hasMore.value = true;
    },
  );

  watch(
    [isStartInView, isLoading],
    ([isInView, isBusy]) => {
      if (isInView && !isBusy && !hasFailed.value) load();
    },
    { flush: 'post' },
  );
  load();

  return { isLoading, hasMore, hasFailed, hasPages, load };
}
