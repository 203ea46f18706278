import { onScopeDispose } from 'vue';
import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import {
  useAuthModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { findMember, isAssistantMember } from '@classroom/store/members';
import { madeAtOf } from '@common/message-id';
import type { Flag, MemberRecord } from '@common/records';
import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import { agreementOf } from './agreement';
import { EVERYBODY } from './latest-orders';
import { storeOrders } from './stored-orders';

type Member = Readonly<MemberRecord>;
type RightKind = typeof Kinds.AUTH_CAMERA_MSG | typeof Kinds.AUTH_MIC_MSG | typeof Kinds.AUTH_BOARD_MSG;
type RightMessage = Extract<ClassMessage, { type: RightKind }>;

const RIGHTS = {
  [Kinds.AUTH_CAMERA_MSG]: 'is_forbid_camera',
  [Kinds.AUTH_MIC_MSG]: 'is_forbid_microphone',
  [Kinds.AUTH_BOARD_MSG]: 'is_forbid_board',
} as const;
const KINDS = [Kinds.AUTH_CAMERA_MSG, Kinds.AUTH_MIC_MSG, Kinds.AUTH_BOARD_MSG] as const;
const MIC_REPORT_MS = 300;
/** Of a message, from its making on. */
const LONGEST_WAY_MS = 2000;

const flagOf = ({ data }: RightMessage): Flag => (data.userInfo ? data.flag : data.all ? 0 : 1);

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
  const operationObject = (member: Member) => {
    if (isOwn(member) && self.selfIsStaff) return 0;
    return isAssistantMember(member) ? 2 : 1;
  };

  /* Here */

  function apply(message: RightMessage): void {
    const { type, data } = message;
    const change = { stateType: RIGHTS[type], flag: flagOf(message) };
    if (!data.userInfo) {
      rememberForAll(type, !change.flag);
      members.syncStateNewAction({ ...change, type: 'all' });
      return;
    }
    members.syncStateNewAction({ ...change, userId: data.userInfo.user_id });
    if (!isOwn(data.userInfo)) return;
    if (type === Kinds.AUTH_CAMERA_MSG) switchOwnCamera(change.flag);
    else if (type === Kinds.AUTH_MIC_MSG) switchOwnMicrophone(change.flag);
  }

  /** In class the own tile shows and hides the picture by itself. */
  function switchOwnCamera(isForbidden: Flag): void {
    if (!root.beforeClass) return;
    const view = document.getElementById('localVideoView');
    if (isForbidden) quorvoTrtc.devices.stopCameraDeviceTest();
    else if (view) quorvoTrtc.devices.startCameraDeviceTest(view);
  }

  function switchOwnMicrophone(isForbidden: Flag): void {
    if (root.beforeClass) {
      if (isForbidden) quorvoTrtc.devices.stopMicDeviceTest();
      else quorvoTrtc.devices.startMicDeviceTest(MIC_REPORT_MS);
      return;
    }
    if (!isForbidden) quorvoTrtc.startLocalAudio();
    quorvoTrtc.muteLocalAudio(Boolean(isForbidden));
  }

  /** The last order to all, until the class is over. */
  function rememberForAll(type: RightKind, isAllowed: boolean): void {
    const key = type === Kinds.AUTH_BOARD_MSG ? 'boardAuthAll' : 'micAuthAll';
    localStorage.setItem(key, isAllowed ? '1' : '0');
    auth.commit('setAuthObj', { type, status: isAllowed });
  }

  /* At the server */

  function save(message: RightMessage): Promise<unknown> {
    const { type, data } = message;
    const { userInfo } = data;
    const isAll = userInfo ? 0 : 1;
    const userId = userInfo?.user_id ?? '';
    const object = userInfo ? operationObject(userInfo) : 1;
    const flag = flagOf(message);
    if (type === Kinds.AUTH_BOARD_MSG) return courseManage.updateBoardState(userId, flag, isAll);
    if (type === Kinds.AUTH_MIC_MSG) return courseManage.updateMicState(userId, flag, object, isAll);
    return courseManage.updateCameraState(userId, flag, object);
  }

  function holds(message: RightMessage): boolean {
    const { type, data } = message;
    if (isGone) return false;
    if (!data.userInfo) return auth.getAuthObj[type] === !flagOf(message);
    const member = findMember(useUsersModule().users, data.userInfo.user_id);
    return Boolean(member?.[RIGHTS[type]]) === Boolean(data.flag);
  }

  const stores = Object.fromEntries(
    KINDS.map((kind) => [
      kind,
      storeOrders<RightMessage>({
        memberOf: ({ data }) => data.userInfo?.user_id,
        save,
        holds,
        onStored,
        onRefused: (refusal) => toast.error(failureText(refusal)),
      }),
    ]),
  );

  const subscriptions = KINDS.flatMap((kind) => [
    quorvoMsg.on(`sendCustomSuccess-${kind}`, (message) => {
      if (agreement.isCorrection(message.id)) return;
      apply(message);
      const userId = message.data.userInfo?.user_id ?? EVERYBODY;
      const store = () => stores[kind]!(message);
      // Receivers drop an order that reaches them after a newer one.
      const isLate = steadyNow() - madeAtOf(message.id) * 1000 > LONGEST_WAY_MS;
      void agreement.during(RIGHTS[kind], userId, store, isLate);
    }),
    // Some members may have received the order although its sending failed.
    quorvoMsg.on(`sendCustomFail-${kind}`, ({ data }) =>
      agreement.doubt(RIGHTS[kind], data.userInfo?.user_id ?? EVERYBODY),
    ),
  ]);
  onScopeDispose(() => {
    isGone = true;
    subscriptions.forEach((stop) => stop());
  });
}
