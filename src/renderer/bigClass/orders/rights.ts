import type { Flag } from '@common/records';
import type { ClassMessage } from '@classroom/constants/class-messages';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants/im-messages';
import { isOwnRoleTeacher } from '@foundation/constants/roles';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { toast } from '@foundation/ui/toast/toast';
import { podiumRoleOf, type Member, type PodiumServices } from './podium-services';

/** Flags of rights forbid: 1 takes a right away, 0 gives it. */
export function useRights({ courseManage, quorvoMsg }: PodiumServices) {
  const send = (message: ClassMessage) => void quorvoMsg.sentCustomMsg(message);

  /** An assistant asks the server first. */
  async function _changeVoiceAuth(userInfo: Member, flag: Flag): Promise<void> {
    if (!isOwnRoleTeacher(usePersonalInfoModule().role)) {
      try {
        const isAllowed = flag ? 0 : 1;
        const role = podiumRoleOf(userInfo);
        const answer = await courseManage.checkMicOrCameraAuth(userInfo.user_id, isAllowed, role, 1);
        if (!answer.operation_flag) {
          toast.error(failureText(answer));
          return;
        }
      } catch (refusal) {
        toast.error(failureText(refusal));
        return;
      }
    }
    send({ type: Kinds.AUTH_MIC_MSG, data: { userInfo, stateType: 'is_forbid_microphone', flag } });
  }

  function _changeCameraAuth(userInfo: Member, flag: Flag): void {
    send({ type: Kinds.AUTH_CAMERA_MSG, data: { userInfo, stateType: 'is_forbid_camera', flag } });
  }

  function _changeBoardAuth(userInfo: Member, flag: Flag): void {
    if (useRootStore().inClass) {
      send({ type: Kinds.AUTH_BOARD_MSG, data: { userInfo, stateType: 'is_forbid_board', flag } });
    } else toast.error(t('c_boardAuthDisableMsg'));
  }

  /** Of a member, or of somebody of whom only the id is known. */
  function _changeDiscussAuth(user: Member | string, flag: Flag): void {
    const userId = typeof user === 'string' ? user : user.user_id;
    send({ type: Kinds.FORBIDDEN_WORD_MSG, data: { userId, stateType: 'is_forbid_words', flag } });
  }

  function _sendRewardMsg(userInfo: Member, action: 'add' | 'reduce'): void {
    const rewardNum = (userInfo.reward || 0) + (action === 'add' ? 1 : -1);
    const { user_id: userId, user_name: userName } = userInfo;
    send({ type: Kinds.REWARD_MSG, data: { userId, userName, rewardNum, action } });
  }

  return {
    _changeVoiceAuth,
    _changeCameraAuth,
    _changeBoardAuth,
    _changeDiscussAuth,
    _sendRewardMsg,
  };
}
