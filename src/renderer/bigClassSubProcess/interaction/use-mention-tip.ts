import { onScopeDispose, ref } from 'vue';
import { useDiscussionPage } from './page';

/** Messages that call the user by name and that he hasn't seen. */
export function useMentionTip() {
  const { ipc } = useDiscussionPage();
  /** `realId`s, oldest first. */
  const unseen = ref<string[]>([]);
  onScopeDispose(ipc.registerIpcEvent('getAtReplyMsg', ({ message }) => unseen.value.push(message.realId)));
  const markSeen = (realId: string) => (unseen.value = unseen.value.filter((id) => id !== realId));
  return { unseen, markSeen };
}
