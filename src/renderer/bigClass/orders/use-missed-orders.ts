import { watch } from 'vue';
import { isDeviceField, MEMBER_ORDERS, RIGHTS, type ClassMessage } from '@classroom/constants';
import { findMember, isTeacherMember, usePersonalInfoModule, useUsersModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { useClassroom } from '../page';
import type { ServicesRoot } from '../services/services-root';

/** The podium first: the rights depend on it. */
const HEARD = ['on_platform', ...RIGHTS] as const;

/**
 * What the members' list says of this member is obeyed like orders that come now. `mayOpenDevices` only when the
 * list knows the user's last press.
 */
export function hearOfList(
  { quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>,
  listed: Readonly<MemberRecord>,
  { mayOpenDevices }: { mayOpenDevices: boolean },
): void {
  const self = usePersonalInfoModule();
  // A copy: whoever hears of the podium gives the member there his usual rights.
  const userInfo = { ...listed };
  for (const field of HEARD) {
    const flag = userInfo[field];
    if (flag === undefined || Boolean(flag) === Boolean(self.userInfo[field])) continue;
    if (isDeviceField(field) && !flag && !mayOpenDevices) continue;
    const { kind: type } = MEMBER_ORDERS[field];
    quorvoMsg.hear({ type, data: { userInfo: { ...userInfo }, stateType: field, flag } } as ClassMessage);
  }
}

/**
 * Some changes reach the own member only by the members' list: an administrator has made the podium smaller, or a
 * message was lost.
 */
export function useMissedOrders(): void {
  const { services } = useClassroom();
  const self = usePersonalInfoModule();
  const listed = () => findMember(useUsersModule().users, self.getSelfUserId);
  watch(
    () => HEARD.map((field) => listed()?.[field]),
    () => {
      const member = listed();
      // Nobody gives a teacher orders.
      if (member && !isTeacherMember(member)) hearOfList(services, member, { mayOpenDevices: false });
    },
  );
}
