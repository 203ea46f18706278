/*
 * Follows up orders about rights once the room reports how their sending went. A success is
 * applied to the store and, for the own user, to his devices; then it is saved at the server
 * through agreement. A failure is handed to agreement as a doubt. Each right has its own order
 * store, which gets holds to compare an order with the state here, so apply must run before the
 * saving starts.
 */
import { onScopeDispose } from 'vue';
import { MEMBER_ORDERS, RIGHTS, type RightField } from '@classroom/constants';
import {
  useAuthModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { findMember, isAssistantMember } from '@classroom/store/members';
import type { Flag, MemberRecord } from '@common/records';
import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import { agreementOf } from './agreement';
import { EVERYBODY, flagOf, wasLate, type RightMessage } from './order-messages';
import { storeOrders } from './stored-orders';

type Member = Readonly<MemberRecord>;
const MIC_REPORT_MS = 300;

/** The last order to all students, under these names until the class is over. */
const KEPT_AS: Partial<Record<RightField, string>> = {
  is_forbid_microphone: 'micAuthAll',
  is_forbid_board: 'boardAuthAll',
};

/** After a message about rights has gone out: carries it out here and stores it. */
export function useRightSends({ onStored }: { onStored(message: RightMessage): void }): void {
  const { services } = useClassroom();
  const { quorvoMsg, quorvoTrtc, courseManage } = services;
  const auth = useAuthModule();
  const self = usePersonalInfoModule();
  const root = useRootStore();
  const members = useOperateAuthModule();
  const agreement = agreementOf(services);
  let isGone = false;

  const isOwn = ({ user_id }: Member) => user_id === self.getSelfUserId;
  // The own check comes first: an assistant who changes himself gives 0, another assistant 2, and
  // a student gives 1, even for himself.
  const operationObject = (member: Member) => {
    if (isOwn(member) && self.selfIsStaff) return 0;
    return isAssistantMember(member) ? 2 : 1;
  };

  /* Here */

  function apply(stateType: RightField, { type, data }: RightMessage): void {
    const flag = flagOf(data);
    if (!data.userInfo) {
      const key = KEPT_AS[stateType];
      // The kept value means "allowed", the reverse of the flag: a ban (flag 1) writes '0'. The
      // camera has no name in KEPT_AS and isn't kept.
      if (key) localStorage.setItem(key, flag ? '0' : '1');
      auth.commit('setAuthObj', { type, status: !flag });
      members.syncStateNewAction({ type: 'all', stateType, flag });
      return;
    }
    members.syncStateNewAction({ userId: data.userInfo.user_id, stateType, flag });
    if (!isOwn(data.userInfo)) return;
    if (stateType === 'is_forbid_camera') switchOwnCamera(flag);
    else if (stateType === 'is_forbid_microphone') switchOwnMicrophone(flag);
  }

  /** In class the own tile shows and hides the picture by itself. */
  function switchOwnCamera(isForbidden: Flag): void {
    if (!root.beforeClass) return;
    const view = document.getElementById('localVideoView');
    // Starting the test needs the element that shows the picture; stopping works without it.
    if (isForbidden) quorvoTrtc.devices.stopCameraDeviceTest();
    else if (view) quorvoTrtc.devices.startCameraDeviceTest(view);
  }

  function switchOwnMicrophone(isForbidden: Flag): void {
    if (root.beforeClass) {
      if (isForbidden) quorvoTrtc.devices.stopMicDeviceTest();
      else quorvoTrtc.devices.startMicDeviceTest(MIC_REPORT_MS);
      return;
    }
    // A ban mutes and doesn't stop the local audio. Lifting it starts the audio first and unmutes
    // it after that.
    if (!isForbidden) quorvoTrtc.startLocalAudio();
    quorvoTrtc.muteLocalAudio(Boolean(isForbidden));
  }

  /* At the server */

  type Request = (userId: string, flag: Flag, object: 0 | 1 | 2, isAll: Flag) => Promise<unknown>;
  // Gives three different calls one shape: the camera request drops isAll, the board request drops
  // object.
  const requests: Record<RightField, Request> = {
    is_forbid_camera: (userId, flag, object) => courseManage.updateCameraState(userId, flag, object),
    is_forbid_microphone: (...values) => courseManage.updateMicState(...values),
    is_forbid_board: (userId, flag, _object, isAll) => courseManage.updateBoardState(userId, flag, isAll),
  };

  function holds(right: RightField, { type, data }: RightMessage): boolean {
    // Once the scope has ended, no order holds, so one that is still being stored gets false here.
    if (isGone) return false;
    // apply has set the status to !flag: a ban for all holds while the status is false, and no
    // longer after a later order has allowed it again.
    if (!data.userInfo) return auth.getAuthObj[type] === !flagOf(data);
    const member = findMember(useUsersModule().users, data.userInfo.user_id);
    // A member who is not in the store counts as 0: a ban doesn't hold for him, a permission does.
    return Boolean(member?.[right]) === Boolean(data.flag);
  }

  const storeOf = (right: RightField) =>
    storeOrders<RightMessage>({
      memberOf: ({ data }) => data.userInfo?.user_id,
      save({ data }) {
        const { userInfo } = data;
        // An order to all names no user; the last value, isAll, is 1 here and 0 for a single
        // member.
        if (!userInfo) return requests[right]('', flagOf(data), 1, 1);
        return requests[right](userInfo.user_id, data.flag, operationObject(userInfo), 0);
      },
      holds: (order) => holds(right, order),
      onStored,
      onRefused: (refusal) => toast.error(failureText(refusal)),
    });

  const subscriptions = RIGHTS.flatMap((right) => {
    const { kind } = MEMBER_ORDERS[right];
    const store = storeOf(right);
    return [
      quorvoMsg.on(`sendCustomSuccess-${kind}`, (message) => {
        // What agreement knows as a correction ends here and is neither applied nor stored.
        if (agreement.isCorrection(message.id)) return;
        apply(right, message);
        const userId = message.data.userInfo?.user_id ?? EVERYBODY;
        // Not awaited: the change already shows here while the server is still being asked.
        void agreement.during(right, userId, () => store(message), wasLate(message.id));
      }),
      // Some members may have received the order although its sending failed.
      quorvoMsg.on(`sendCustomFail-${kind}`, ({ data }) =>
        agreement.doubt(right, data.userInfo?.user_id ?? EVERYBODY),
      ),
    ];
  });
  onScopeDispose(() => {
    isGone = true;
    subscriptions.forEach((stop) => stop());
  });
}
