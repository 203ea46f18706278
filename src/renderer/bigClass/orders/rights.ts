/*
 * Sends orders about one member's rights, words and rewards to the room. A change of a right takes
 * one of two ways: what counts as switching one's own off is applied in the store at once and then
 * sent, while other changes first pass the check in refusals. If that check gives a reason, it is
 * shown and nothing is sent. Nobody waits for the message to get out, so a finished call doesn't
 * prove that the room has heard it.
 */
import type { Flag } from '@common/records';
import type { ClassMessage } from '@classroom/constants/class-messages';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { MEMBER_ORDERS, type RightField } from '@classroom/constants/member-orders';
import { isOwnRoleTeacher } from '@common/roles';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { useOperateAuthModule, usePersonalInfoModule, useRootStore } from '@classroom/store';
import { toast } from '@foundation/ui/toast/toast';
import { turnsOwnOff } from './order-messages';
import { podiumRoleOf, type Member, type PodiumServices } from './podium-services';

/** Flags of rights forbid: 1 takes a right away, 0 gives it. */
export function useRights({ courseManage, quorvoMsg, quorvoTrtc }: PodiumServices) {
  const send = (message: ClassMessage) => void quorvoMsg.sentCustomMsg(message);

  /** An assistant asks the server first. */
  async function microphoneRefusal(member: Member, flag: Flag): Promise<string | undefined> {
    if (isOwnRoleTeacher(usePersonalInfoModule().role)) return undefined;
    try {
      const role = podiumRoleOf(member);
      // The server is asked in the opposite sense: flag 0, which gives the microphone, is sent as
      // 1.
      const answer = await courseManage.checkMicOrCameraAuth(member.user_id, flag ? 0 : 1, role, 1);
      return answer.operation_flag ? undefined : failureText(answer);
    } catch (refusal) {
      return failureText(refusal);
    }
  }

  /** Why a right can't be changed now. */
  type Reason = string | undefined;
  // A right without an entry here has no precondition and is sent straight away. The result is a
  // text to show, or undefined when nothing stands in the way.
  const refusals: Partial<Record<RightField, (member: Member, flag: Flag) => Reason | Promise<Reason>>> = {
    is_forbid_microphone: microphoneRefusal,
    is_forbid_board: () => (useRootStore().inClass ? undefined : t('c_boardAuthDisableMsg')),
  };

  async function _changeRight(stateType: RightField, userInfo: Member, flag: Flag): Promise<void> {
    const data = { userInfo, stateType, flag };
    if (turnsOwnOff(data)) {
      // At once: until the message is out somebody might be heard against his will.
      useOperateAuthModule().syncStateNewAction({ userId: userInfo.user_id, stateType, flag });
      // The store only records the flag; the sound itself has to be stopped separately.
      if (stateType === 'is_forbid_microphone') quorvoTrtc.muteLocalAudio(true);
    } else {
      const refusal = await refusals[stateType]?.(userInfo, flag);
      if (refusal) return void toast.error(refusal);
    }
    // Each right has its own kind of message. The compiler can't tie the looked-up kind to the
    // data, hence the cast.
    send({ type: MEMBER_ORDERS[stateType].kind, data } as ClassMessage);
  }

  /** Of a member, or of somebody of whom only the id is known. */
  function _changeDiscussAuth(user: Member | string, flag: Flag): void {
    const userId = typeof user === 'string' ? user : user.user_id;
    send({ type: Kinds.FORBIDDEN_WORD_MSG, data: { userId, stateType: 'is_forbid_words', flag } });
  }

  function _sendRewardMsg(userInfo: Member, action: 'add' | 'reduce'): void {
    // The message carries the new total, not the difference: with 4 rewards 'add' sends 5 and
    // 'reduce' sends 3. A member without a count starts from 0.
    const rewardNum = (userInfo.reward || 0) + (action === 'add' ? 1 : -1);
    const { user_id: userId, user_name: userName } = userInfo;
    send({ type: Kinds.REWARD_MSG, data: { userId, userName, rewardNum, action } });
  }

  return { _changeRight, _changeDiscussAuth, _sendRewardMsg };
}
