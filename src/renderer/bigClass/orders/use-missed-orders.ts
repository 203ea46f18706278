import { watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import {
  isDeviceField,
  MEMBER_ORDERS,
  RIGHTS,
  type ClassMessage,
  type DeviceField,
} from '@classroom/constants';
import {
  findMember,
  isTeacherMember,
  STORED_MS,
  usePersonalInfoModule,
  useUsersModule,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { useClassroom } from '../page';
import type { ServicesRoot } from '../services/services-root';

/** The podium first: the rights depend on it. */
const HEARD = ['on_platform', ...RIGHTS] as const;

/** What the members' list says of this member is obeyed like orders that come now. */
export function hearOfList(
  { quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>,
  listed: Readonly<MemberRecord>,
): void {
  const self = usePersonalInfoModule();
  // A copy: whoever hears of the podium gives the member there his usual rights.
  const userInfo = { ...listed };
  for (const field of HEARD) {
    const flag = userInfo[field];
    if (flag === undefined || Boolean(flag) === Boolean(self.userInfo[field])) continue;
    // His devices have just gone off with his place.
    if (isDeviceField(field) && !flag && !userInfo.on_platform) continue;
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
      if (member && !isTeacherMember(member)) hearOfList(services, member);
    },
  );

  /** Without an order to this client, all others learn that the device is off. */
  function tellOff(field: DeviceField): void {
    const { kind: type } = MEMBER_ORDERS[field];
    const data = { userInfo: { ...listed() }, stateType: field, flag: 1 };
    services.quorvoMsg.sentCustomMsg({ type, data } as ClassMessage);
  }

  let keptOffSince = new Map<DeviceField, number>();
  watch(
    () => self.keptOff,
    (fields) => {
      const now = steadyNow();
      keptOffSince = new Map(fields.map((field) => [field, keptOffSince.get(field) ?? now]));
      for (const [field, since] of keptOffSince) if (now - since >= STORED_MS) tellOff(field);
    },
  );
}
