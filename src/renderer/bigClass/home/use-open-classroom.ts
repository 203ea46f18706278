import { onScopeDispose, ref } from 'vue';
import { usePersonalInfoModule, useScreenShareModule, useToolsModule } from '@classroom/store';
import { useBoardAuth } from '../orders/use-board-auth';
import { useBoardSends } from '../orders/use-board-sends';
import { useHeardStudents } from '../orders/use-heard-students';
import { useMemberOrders } from '../orders/use-member-orders';
import { useMissedOrders } from '../orders/use-missed-orders';
import { useRightSends } from '../orders/use-right-sends';
import { useClassroom } from '../page';
import { useVideoLock } from '../views/board/video/use-video-lock';
import { useSendToasts } from '../views/room/use-send-toasts';
import { useMemberArrival } from './members/use-member-arrival';
import { useMemberRequests } from './members/use-member-requests';
import { usePushStreamTip } from './members/use-push-stream-tip';
import { useToolRestore } from './tools/use-tool-restore';

interface Sharing {
  autoStopScreenShare(): void;
  followDeparture(userId: string): void;
}

/**
 * Runs everything that must go on until the class is over, whichever view is shown. `entered` settles once the
 * room's messages come and go.
 */
export function useOpenClassroom(entered: Promise<void>, { autoStopScreenShare, followDeparture }: Sharing) {
  const { services } = useClassroom();
  const { courseManage } = services;
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();
  const tools = useToolsModule();
  /** The video that was pressed or moved last stands above the others. */
  const topId = ref('');
  /** How often this client has entered the room, or must ask as if it had. */
  const entries = ref(0);

  const _setPushStreamTip = usePushStreamTip();
  const { tellSuccess } = useSendToasts();
  useBoardAuth();
  useVideoLock();
  useHeardStudents();
  useRightSends({ onStored: tellSuccess });
  useBoardSends();
  // Rights change before the videos are shown, too.
  useMemberOrders({ onMoved: (userId) => (topId.value = userId) });
  useMissedOrders();
  useMemberRequests();
  const { restoreAll, restoreTools } = useToolRestore({ onSharing: endOwnLead });
  useMemberArrival({
    onArrival: _setPushStreamTip,
    onDeparture: followDeparture,
    onReturn() {
      entries.value += 1;
      restoreAll(true);
      services.quorvoBoard?.board.refresh();
    },
    onLeftOrders() {
      entries.value += 1;
      restoreTools();
    },
  });

  /** The class has left the share when its controller disconnected: he can't go on leading it. */
  function endOwnLead(): void {
    const isOwnShare = share.getControllerId === self.getSelfUserId;
    if (share.getIsMultiShare && isOwnShare) autoStopScreenShare();
  }

  const hideVideoArea = (isHidden: boolean) => tools.commit('hideVideoArea', isHidden);
  hideVideoArea(courseManage.getHideVideoArea());
  onScopeDispose(courseManage.on('hideVideoArea', hideVideoArea));

  void entered.then(() => {
    entries.value += 1;
    restoreAll();
    _setPushStreamTip();
  });

  return { topId, entries };
}
