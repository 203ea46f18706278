import { computed, onScopeDispose, shallowRef } from 'vue';
import { useStudentModule } from '@classroom/store';
import { useDiscussionPage } from '../page';

/** Messages that call the user by name and that he hasn't seen. */
export function useMentionTip() {
  const { ipc } = useDiscussionPage();
  const chat = useStudentModule();
  /** Oldest first, some perhaps recalled since. */
  const mentions = shallowRef<typeof chat.discussMsgList>([]);
  onScopeDispose(
    ipc.registerIpcEvent('getAtReplyMsg', ({ message: { realId } }) => {
      const message = chat.discussMsgList.findLast((one) => one.realId === realId);
      if (message) mentions.value = [...mentions.value, message];
    }),
  );
  /** `realId`s. */
  const unseen = computed(() =>
    mentions.value.filter(({ isRevoked }) => !isRevoked).map(({ realId }) => realId),
  );
  const markSeen = (realId: string) =>
    (mentions.value = mentions.value.filter((one) => one.realId !== realId));
  return { unseen, markSeen };
}
