import { defineComponent, h, useTemplateRef, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, MEMBER_ORDERS, type DeviceField } from '@classroom/constants';
import {
  findMember,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { agreementOf } from '../orders/agreement';
import { flagOf, type RightMessage } from '../orders/order-messages';
import type { ServicesRoot } from '../services/services-root';
import { usePicture } from '../views/room/tile/use-picture';

const ownId = () => usePersonalInfoModule().getSelfUserId;
const ownRecord = () => findMember(useUsersModule().users, ownId());

/** The user's own picture with nothing but its rules: it switches his camera and microphone. */
const OwnTile = defineComponent({
  setup() {
    usePicture(useTemplateRef<HTMLElement>('picture'), () => ownRecord()!);
    return () => h('div', { ref: 'picture' });
  },
});

/** Where the room shows it. */
export function ownTile() {
  const { getTeacherList: teachers, getNewOnPlatformList: podium } = useOperateAuthModule();
  const isShown = [...teachers, ...podium].some((one) => one.user_id === ownId());
  return isShown && !useRootStore().beforeClass ? h(OwnTile) : null;
}

/**
 * Calls `onSelfOpened` when a device goes on without a press or an order that came after it went off. Begin it before
 * anybody obeys orders.
 */
export function watchOwnDevices(services: ServicesRoot, onSelfOpened: (field: DeviceField) => void): void {
  const { quorvoMsg } = services;
  const isCorrection = (id: string) => agreementOf(services).isCorrection(id);
  const ordered = new Set<DeviceField>();
  const fields: DeviceField[] = ['is_forbid_camera', 'is_forbid_microphone'];

  for (const field of fields) {
    const { kind } = MEMBER_ORDERS[field];
    const follow = ({ id, userId, data }: RightMessage & { id: string; userId: string }) => {
      const isAboutSelf = !data.userInfo || data.userInfo.user_id === ownId();
      // Without a sender it is what this client was told by a list.
      if (userId && isAboutSelf && !flagOf(data) && !isCorrection(id)) ordered.add(field);
    };
    quorvoMsg.on(`getCustomMsg-${kind}`, follow);
    quorvoMsg.on(`sendCustomSuccess-${kind}`, follow);
    watch(
      () => [ownRecord()?.on_platform, ownRecord()?.[field]],
      ([isUp, isOff], [wasUp, wasOff]) => {
        if (isOff) ordered.delete(field);
        else if (isUp && wasUp && wasOff && !ordered.has(field)) onSelfOpened(field);
      },
    );
  }
  quorvoMsg.on(`getCustomMsg-${Kinds.UPTO_PLATFORM_MSG}`, ({ userId, data }) => {
    if (userId && data.flag && data.userInfo.user_id === ownId()) fields.forEach((one) => ordered.add(one));
  });
}
