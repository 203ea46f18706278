import { computed, onScopeDispose } from 'vue';
import { usePersonalInfoModule, useRootStore, useStudentModule, useToolsModule } from '@classroom/store';
import type { Placement } from '@common/geometry';
import type { SubWindowName } from '@common/pages';
import { WINDOW_SIZES } from '@common/window-sizes';
import { windowsAbove } from '@foundation/ui';
import { debounceFn } from '@foundation/utilities/rate-limits';
import { useClassroom } from '../../page';
import { BAR_SPACE_PX } from '../../tool-window/bar-space';

/** Presses within this time act once. */
const BURST_MS = 100;
/** At the board's edge, beside the bar with these buttons. */
const OFFSET = { x: -BAR_SPACE_PX, y: -8 };

/** Within the room's body, at its upper or its lower end. */
function placement(isAtTop: boolean): Placement {
  const body = document.querySelector<HTMLElement>('#live-body');
  const top = (body?.offsetTop ?? 0) - OFFSET.y;
  if (isAtTop) return { x: OFFSET.x, y: top };
  const room = (body?.offsetHeight ?? Infinity) + 2 * OFFSET.y;
  return { ...OFFSET, height: Math.min(WINDOW_SIZES.interaction.height, room) };
}

/** Opens and hides the discussion and the members' list, which are windows of their own. */
export function useSubWindowButtons() {
  const { ipc } = useClassroom();
  const tools = useToolsModule();
  const chat = useStudentModule();
  const self = usePersonalInfoModule();
  const isCreated = (name: SubWindowName) => useRootStore().getSubWinCreated.includes(name);

  function flipDiscussion(): void {
    tools.commit('toggleCommentShow');
    if (tools.getCommentShow) chat.commit('resetUnReadCommentList');
  }

  /** Other windows tell of it; hearing the same twice changes nothing. */
  function followDiscussion(isShown = false): void {
    if (tools.getCommentShow !== isShown) flipDiscussion();
  }

  function open(name: SubWindowName, data: Placement, change: 'toggle' | 'show' | 'hide' = 'toggle'): void {
    const isThere = isCreated(name);
    if (!isThere) ipc.createSubModule(name, data);
    ipc.setBigClassDisplayWindow(name, { type: isThere ? change : 'show', data });
  }

  const toggleComment = debounceFn(() => {
    if (isCreated('bigClassInteraction') || !tools.getCommentShow) flipDiscussion();
    // The system may have shown or hidden the window meanwhile.
    open('bigClassInteraction', placement(self.selfIsStaff), tools.getCommentShow ? 'show' : 'hide');
  }, BURST_MS);

  const toggleStudentListShow = debounceFn(() => open('bigClassMemberList', placement(true)), BURST_MS);

  onScopeDispose(ipc.registerIpcEvent('interaction-hide', followDiscussion));

  return {
    toggleComment,
    toggleStudentListShow,
    isDiscussionShown: computed(() => tools.getCommentShow),
    isMemberListShown: computed(() => windowsAbove.value.some(({ name }) => name === 'bigClassMemberList')),
    hasDiscussion: computed(() => isCreated('bigClassInteraction')),
    hasMemberList: computed(() => isCreated('bigClassMemberList')),
    /** "" while there is nothing to read, or the talk is in view. */
    unread: computed(() => (tools.getCommentShow ? '' : chat.unreadText)),
  };
}
