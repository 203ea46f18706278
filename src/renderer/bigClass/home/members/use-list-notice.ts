/*
 * Shows a warning while the members' list is outdated and the class isn't over, and closes it when
 * that changes or the scope ends.
 */
import { onScopeDispose, watch } from 'vue';
import { useRootStore } from '@classroom/store';
import { ownTexts } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { useClassroom } from '../../page';

const listText = ownTexts({
  outdated: {
    zh: '成员列表暂时无法更新，正在重试…',
    en: 'The list of members can’t be updated at the moment. Trying again …',
  },
});

/** Tells the user for as long as the server gives no members' list. */
export function useListNotice(): void {
  const { user } = useClassroom().services;
  const root = useRootStore();
  let notice: Toast | undefined;
  const close = () => notice?.close();
  watch(
    () => user.isListOutdated.value && !root.afterClass,
    (isOutdated) => {
      // Closed before a new one is opened, so two notices never stand together; on the immediate
      // first run there is none to close.
      close();
      if (isOutdated) notice = toast.warning(listText('outdated'), { stay: true });
    },
    { immediate: true },
  );
  onScopeDispose(close);
}
