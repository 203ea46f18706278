import { watch } from 'vue';
import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import { findMember, isTeacherMember, usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { useClassroom } from '../page';

/** The podium first: the rights depend on it. */
const ORDERS = [
  { type: Kinds.UPTO_PLATFORM_MSG, stateType: 'on_platform' },
  { type: Kinds.AUTH_BOARD_MSG, stateType: 'is_forbid_board' },
  { type: Kinds.AUTH_CAMERA_MSG, stateType: 'is_forbid_camera' },
  { type: Kinds.AUTH_MIC_MSG, stateType: 'is_forbid_microphone' },
] as const;
const DEVICES: readonly number[] = [Kinds.AUTH_CAMERA_MSG, Kinds.AUTH_MIC_MSG];

/**
 * Some changes reach the own member only by the members' list: an administrator has made the podium smaller, or a
 * message was lost. They are obeyed like orders.
 */
export function useMissedOrders(): void {
  const { quorvoMsg } = useClassroom().services;
  const self = usePersonalInfoModule();
  const listed = () => findMember(useUsersModule().users, self.getSelfUserId);

  function obey(): void {
    const member = listed();
    if (!member || isTeacherMember(member)) return;
    // A copy: whoever hears of the podium gives the member there his usual rights.
    const userInfo = { ...member };
    for (const { type, stateType } of ORDERS) {
      const flag = userInfo[stateType];
      const own = self.userInfo[stateType];
      if (flag === undefined || own === undefined || Boolean(flag) === Boolean(own)) continue;
      // The list may be older than the user's last press, so it never switches a device on.
      if (DEVICES.includes(type) && !flag) continue;
      quorvoMsg.hear({ type, data: { userInfo: { ...userInfo }, stateType, flag } } as ClassMessage);
    }
  }
  watch(() => ORDERS.map(({ stateType }) => listed()?.[stateType]), obey);
}
