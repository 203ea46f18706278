import { ref } from 'vue';
import { SwitchStatus } from '@classroom/constants';
import { useScreenShareMemberModule, useScreenShareModule } from '@classroom/store';
import type { FakeShell } from '@foundation/testing/fake-shell';
import { useShareMembers } from '../sharing/in-turn/use-share-members';
import { useScreenCapture } from '../sharing/use-screen-capture';
import { useShareRelays } from '../sharing/use-share-relays';

/** Of the silent engine. */
const SCREEN_ID = 'screen';
const nothing = () => {};

/** One member's part in a share of several screens, without its window. */
export function useMemberShare(shell: FakeShell) {
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  let capture: ReturnType<typeof useScreenCapture> | undefined;
  let members: ReturnType<typeof useShareMembers>;
  const relays = useShareRelays({
    capture: () => capture && { ...capture, removeStudent: capture.selection.remove },
    failedTip: () => undefined,
    rangeTime: () => 0,
  });

  return {
    relays,
    /** The room's other parts come first, as on the page. */
    open(): void {
      capture = useScreenCapture(ref(document.createElement('div')), {
        startScreenCapture: nothing,
        stopScreenCapture: nothing,
        showHelper: nothing,
        shareFailedTip: nothing,
        preHandle: nothing,
      });
      members = useShareMembers();
    },
    /** Begins with all students; only whoever leads can end it. */
    press(): void {
      const { leads, end } = capture!.selection;
      if (leads()) end();
      if (share.getIsMultiShare) return;
      chosen.commit('initScreenShareMembers');
      members.isAll.value = true;
      members.confirm();
    },
    /** The leader looks at the next screen; a student shows his. */
    reply(): void {
      if (capture!.selection.leads()) capture!.selection.turnPage(1, true);
      else shell.receive('confirm-share', [{ selectScreenId: SCREEN_ID }]);
    },
    seen(): unknown {
      const {
        getControllerId: leader,
        getCurrentSharingUserId: shown,
        getCurrentSwitchStatus: status,
      } = share;
      return share.getIsMultiShare && `${leader} watches ${shown}: ${SwitchStatus[status]}`;
    },
  };
}
