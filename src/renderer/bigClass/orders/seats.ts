/*
 * Moves members onto the podium and off it. An order goes to the server first, then as a message
 * to the room, and only when that message is out are the local stores and the own audio and video
 * changed. Messages that come in can be applied with the same last step, so sender and receivers
 * end up alike. If the message fails, the server is asked to take the change back. With a single
 * place a student can take over from another student.
 */
import type { Flag, MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants/im-messages';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import {
  useAuthModule,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { isAssistantMember } from '@classroom/store/members';
import { toast } from '@foundation/ui/toast/toast';
import { isMember, seatRoleOf, type Member, type PodiumServices } from './podium-services';
import { podiumText } from './texts';

/** A member goes onto the podium (1) or off it (0). */
export interface PodiumChange {
  /**
   * The record travels with the message, and its microphone flag is applied along with the move.
   */
  userInfo: Member;
  flag: Flag;
  stateType: 'on_platform';
}

const stateType = 'on_platform';

export function useSeats({ courseManage, quorvoTrtc }: PodiumServices) {
  /** Applies a change whose message was sent or received. */
  function handlePlatform({ data: { userInfo, flag } }: { data: PodiumChange }): void {
    const userId = userInfo.user_id;
    const operate = useOperateAuthModule();
    // The user's own client has to change its part in the call only when he is the assistant being
    // moved.
    const isOwnAssistant = isAssistantMember(userInfo) && userId === usePersonalInfoModule().getSelfUserId;
    if (flag) {
      operate.addOnPlatformId(userId);
      if (isOwnAssistant) quorvoTrtc.switchAnchorRole();
    } else {
      // Nobody stays on the board without a place on the podium.
      if (useClassGlobalModule().getNewOnBoardIdsList.includes(userId)) operate.removeOnBoardId(userId);
      operate.removeOnPlatformId(userId);
      if (isOwnAssistant) {
        // Stop sending picture and sound before becoming a mere listener.
        quorvoTrtc.stopLocalPreview();
        quorvoTrtc.stopLocalAudio();
        quorvoTrtc.switchAudienceRole();
      } else quorvoTrtc.stopRemoteView(userId);
    }
    // The microphone flag comes from the record in the message: on the way up it was set by
    // withPodiumRights, on the way down it is what the member had.
    const configList: { stateType: 'is_forbid_microphone' | 'on_platform'; flag: Flag }[] = [
      { stateType: 'is_forbid_microphone', flag: userInfo.is_forbid_microphone },
      { stateType, flag: flag ? 1 : 0 },
    ];
    useUsersModule().SYNC_USERS_STATUS({ userId, configList });
  }

  /** True once the message has gone out. */
  async function upToPlatformByIm(data: PodiumChange): Promise<boolean> {
    // Without a sent message nothing changes here, otherwise this client would show a move that
    // the others never heard of.
    const hasGone = await courseManage.sendLessonParamsByIm({ type: Kinds.UPTO_PLATFORM_MSG, data });
    if (hasGone) handlePlatform({ data });
    return hasGone;
  }

  /** True when the member has moved; every refusal is shown and changes nothing. */
  async function _changePodiumStatus(userInfo: Member | undefined, flag: Flag): Promise<boolean> {
    if (!isMember(userInfo)) {
      bigClassIpc.consoleLog('Podium: no member to move', 'info');
      return false;
    }
    if (useRootStore().beforeClass) {
      toast.error(podiumText('notBeforeClass'));
      return false;
    }
    // Pressed twice, or a colleague was faster.
    if (useClassGlobalModule().onPlatformUserIdList.includes(userInfo.user_id) === Boolean(flag)) return true;
    try {
      // The server decides before the room hears anything; a refusal ends in the catch below with
      // the stores untouched. takeSeat answers false when no place could be had, and then the
      // order ends as well.
      if (!flag) await setSeat(userInfo, 0);
      else if (!(await takeSeat(userInfo))) return false;
    } catch (refusal) {
      toast.error(failureText(refusal));
      return false;
    }
    const moved = flag ? withPodiumRights(userInfo) : userInfo;
    const hasMoved = await upToPlatformByIm({ userInfo: moved, stateType, flag });
    // Whoever enters later finds the member where everybody else sees him.
    if (!hasMoved) await setSeat(userInfo, flag ? 0 : 1).catch(() => {});
    return hasMoved;
  }

  const setSeat = (userInfo: Member, flag: Flag) =>
    courseManage.updatePlatformState(userInfo.user_id, flag, seatRoleOf(userInfo));

  async function takeSeat(userInfo: Member): Promise<boolean> {
    const root = useRootStore();
    // During the lesson the store knows the number of places; outside it the server is asked.
    const seats = root.inClass ? root.getPlatformNum : await courseManage.getPlatformNumber();
    const seatedIds = useClassGlobalModule().getNewOnPlatformIdsList;
    // With 6 places and 5 taken there is room; with 6 taken there is none.
    if (seatedIds.length < seats) {
      await setSeat(userInfo, 1);
      return true;
    }
    const seated = useOperateAuthModule().getNewOnPlatformList[0];
    // Exchanging needs one place held by one student. With two places it would be unclear who
    // should go, and an assistant is not pushed off.
    const isSwap = seats === 1 && seatedIds.length === 1 && seated && !isAssistantMember(seated);
    if (!isSwap || isAssistantMember(userInfo)) {
      toast.error(t('c_platformIsFull'));
      return false;
    }
    // One request exchanges both on the server. The room hears here that the first one leaves; the
    // caller then sends the newcomer's message.
    await courseManage.updatePlatformStateForOneVsOne(seated.user_id, userInfo.user_id);
    const isFree = await upToPlatformByIm({ userInfo: seated, stateType, flag: 0 });
    // The same request with the ids the other way round restores the old order on the server.
    if (!isFree) await courseManage.updatePlatformStateForOneVsOne(userInfo.user_id, seated.user_id);
    return isFree;
  }

  return { handlePlatform, upToPlatformByIm, _changePodiumStatus };
}

/**
 * Returns a copy, so the record passed in keeps its flags. A muted student (1) comes up with 0 if
 * all may talk, otherwise with 1; an assistant may talk in either case.
 */
function withPodiumRights(userInfo: Member): MemberRecord {
  const mayTalk = isAssistantMember(userInfo) || useAuthModule().getAuthObj[Kinds.AUTH_MIC_MSG];
  return { ...userInfo, is_forbid_camera: 0, is_forbid_microphone: mayTalk ? 0 : 1 };
}
