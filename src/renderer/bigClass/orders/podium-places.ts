/*
 * Moves members onto the podium and off it, and carries each move to the server, the room and the
 * local stores in that order. A request is checked, takes its turn under the member's id and is
 * stored by the server; only then is the room told, and only when that succeeds do the stores and
 * the video here change. A refusal from the server therefore leaves nothing to undo. When the only
 * place is taken, the member there can be swapped for the new one in a single request.
 */
import type { Flag, MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import {
  useAuthModule,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { findMember, isAssistantMember } from '@classroom/store/members';
import { carryOut, failureText, untilAccepted } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui/toast/toast';
import { tellRoom } from '../services/messages/tell-room';
import { tellSilence } from '../tell-silence';
import { agreementOf } from './agreement';
import { isMember, podiumRoleOf, turnsOf, type Member, type PodiumServices } from './podium-services';
import { podiumText } from './texts';

/** A member goes onto the podium (1) or off it (0). */
interface PodiumChange {
  userInfo: Member;
  flag: Flag;
  stateType: 'on_platform';
}

const stateType = 'on_platform';

export function usePodiumPlaces(services: PodiumServices) {
  const { courseManage, quorvoTrtc } = services;

  /** Applies a change whose message was sent or received. */
  function handlePlatform({ data: { userInfo, flag } }: { data: PodiumChange }): void {
    const userId = userInfo.user_id;
    const operate = useOperateAuthModule();
    const isOwnAssistant = isAssistantMember(userInfo) && userId === usePersonalInfoModule().getSelfUserId;
    if (flag) {
      operate.addOnPlatformId(userId);
      const { is_forbid_microphone } = userInfo;
      operate.syncStateNewAction({ userId, stateType: 'is_forbid_microphone', flag: is_forbid_microphone });
      if (isOwnAssistant) quorvoTrtc.switchAnchorRole();
    } else {
      // The board goes first. An order in board-places.ts that still waits for its answer compares
      // its flag with the board list, so it gives up once the video is gone from there.
      if (useClassGlobalModule().getNewOnBoardIdsList.includes(userId)) operate.removeOnBoardId(userId);
      operate.removeOnPlatformId(userId);
      // Only the assistant's own client has a camera, a microphone and a role to give back; for
      // others the view of the member is closed.
      if (isOwnAssistant) {
        quorvoTrtc.stopLocalPreview();
        quorvoTrtc.stopLocalAudio();
        quorvoTrtc.switchAudienceRole();
      } else quorvoTrtc.stopRemoteView(userId);
    }
  }

  /** Whether the server has the member there, or off the podium. */
  async function isStored(userId: string, flag: Flag): Promise<boolean> {
    const { platform_user_ids: podiumIds } = await courseManage.getUserList();
    // For flag 0 an id that is missing from the list counts as stored.
    return podiumIds.includes(userId) === Boolean(flag);
  }

  async function upToPlatformByIm(data: PodiumChange): Promise<void> {
    const isHeld = () => isStored(data.userInfo.user_id, data.flag);
    if (await tellRoom(services, { type: Kinds.UPTO_PLATFORM_MSG, data }, { isHeld }))
      handlePlatform({ data });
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
    const { user_id: userId } = userInfo;
    const hasMoved = await turnsOf(services).take(`podium ${userId}`, () =>
      agreementOf(services).during('on_platform', userId, () => move(userInfo, flag)),
    );
    // A turn that ends without a result counts as not moved.
    return hasMoved ?? false;
  }

  async function move(asked: Member, flag: Flag): Promise<boolean> {
    // Pressed twice, or a colleague was faster.
    if (useClassGlobalModule().onPlatformUserIdList.includes(asked.user_id) === Boolean(flag)) return true;
    // The member's rights may have changed since the teacher's press.
    const userInfo = findMember(useUsersModule().users, asked.user_id) ?? asked;
    try {
      if (!flag) await storePlace(userInfo, 0);
      else if (!(await takePlace(userInfo))) return false;
    } catch (refusal) {
      toast.error(failureText(refusal, t('l_operationFail')));
      return false;
    }
    // Rights matter only on the way up, where handlePlatform copies the microphone flag into the
    // store.
    await upToPlatformByIm({ userInfo: flag ? withPodiumRights(userInfo) : userInfo, stateType, flag });
    return true;
  }

  /** When no answer comes and the server's list has not changed, it may still do so: it is told once more. */
  function change(send: () => Promise<unknown>, userId: string, flag: Flag): Promise<unknown> {
    const findOut = async () => {
      // The list is asked before anything is sent again, so a change that did arrive is not made
      // twice.
      if (!(await untilAccepted(() => isStored(userId, flag)))) await send();
      return true;
    };
    return carryOut(send, findOut, tellSilence);
  }

  const storePlace = (userInfo: Member, flag: Flag) =>
    change(
      () => courseManage.updatePlatformState(userInfo.user_id, flag, podiumRoleOf(userInfo)),
      userInfo.user_id,
      flag,
    );

  async function takePlace(userInfo: Member): Promise<boolean> {
    const root = useRootStore();
    const places = root.inClass ? root.getPlatformNum : await courseManage.getPlatformNumber();
    const podiumIds = useClassGlobalModule().getNewOnPlatformIdsList;
    if (podiumIds.length < places) {
      await storePlace(userInfo, 1);
      return true;
    }
    const present = useOperateAuthModule().getNewOnPlatformList[0];
    // With two places and two members there is no telling who should go, so the podium is simply
    // full. With one place its holder makes room, unless he or the newcomer is an assistant.
    const isSwap = places === 1 && podiumIds.length === 1 && present && !isAssistantMember(present);
    if (!isSwap || isAssistantMember(userInfo)) {
      toast.error(t('c_platformIsFull'));
      return false;
    }
    const { user_id: newId } = userInfo;
    await change(() => courseManage.updatePlatformStateForOneVsOne(present.user_id, newId), newId, 1);
    // The room hears of the one who leaves before move announces the newcomer, so the single place
    // is free in the stores when it is taken again.
    await upToPlatformByIm({ userInfo: present, stateType, flag: 0 });
    return true;
  }

  return { handlePlatform, upToPlatformByIm, _changePodiumStatus };
}

function withPodiumRights(userInfo: Member): MemberRecord {
  // An assistant may talk in any case, a student only while the setting for all allows it. The
  // fields say what is forbidden, so 0 is the permission.
  const mayTalk = isAssistantMember(userInfo) || useAuthModule().getAuthObj[Kinds.AUTH_MIC_MSG];
  return { ...userInfo, is_forbid_camera: 0, is_forbid_microphone: mayTalk ? 0 : 1 };
}
