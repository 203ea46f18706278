import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, OnBoardMode, type ClassMessage } from '@classroom/constants';
import {
  useAuthModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareMemberModule,
  useScreenShareModule,
} from '@classroom/store';
import { isAssistantMember } from '@classroom/store/members';
import type { Flag, MemberRecord } from '@common/records';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';

type Member = Readonly<MemberRecord>;
type Right = 'is_forbid_camera' | 'is_forbid_microphone' | 'is_forbid_board';
type RightKind = typeof Kinds.AUTH_CAMERA_MSG | typeof Kinds.AUTH_MIC_MSG | typeof Kinds.AUTH_BOARD_MSG;
type RightMessage = Extract<ClassMessage, { type: RightKind }>;

const RIGHTS = {
  [Kinds.AUTH_CAMERA_MSG]: 'is_forbid_camera',
  [Kinds.AUTH_MIC_MSG]: 'is_forbid_microphone',
  [Kinds.AUTH_BOARD_MSG]: 'is_forbid_board',
} as const;
const MIC_REPORT_MS = 300;

/** What was said to the room about rights and places on the board now holds here and is stored. */
export function useRightSends({ onStored }: { onStored(message: RightMessage): void }): void {
  const { services } = useClassroom();
  const { quorvoMsg, quorvoTrtc, courseManage } = services;
  const self = usePersonalInfoModule();
  const root = useRootStore();
  const members = useOperateAuthModule();
  /** Messages that only take back what the server refused. */
  const withdrawals = new Set<string>();

  const isOwn = ({ user_id }: Member) => user_id === self.getSelfUserId;
  const operationObject = (member: Member) => {
    if (isOwn(member) && self.selfIsStaff) return 0;
    return isAssistantMember(member) ? 2 : 1;
  };

  function store({ type, data }: RightMessage, flag: Flag): Promise<void> {
    const { userInfo } = data;
    const isAll = userInfo ? 0 : 1;
    const userId = userInfo?.user_id ?? '';
    const object = userInfo ? operationObject(userInfo) : 1;
    if (type === Kinds.AUTH_BOARD_MSG) return courseManage.updateBoardState(userId, flag, isAll);
    if (type === Kinds.AUTH_MIC_MSG) return courseManage.updateMicState(userId, flag, object, isAll);
    return courseManage.updateCameraState(userId, flag, object).then(() => {});
  }

  function apply({ type, data }: RightMessage, flag: Flag): void {
    const { userInfo } = data;
    const change = { stateType: RIGHTS[type] satisfies Right, flag };
    if (!userInfo) {
      members.syncStateNewAction({ ...change, type: 'all' });
      return;
    }
    members.syncStateNewAction({ ...change, userId: userInfo.user_id });
    if (!isOwn(userInfo)) return;
    if (type === Kinds.AUTH_CAMERA_MSG) switchOwnCamera(flag);
    else if (type === Kinds.AUTH_MIC_MSG) switchOwnMicrophone(flag);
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

  /** A refusal of the server is taken back everywhere: nobody keeps a right that a new start would lose. */
  async function changeRight(message: RightMessage & { id: string }): Promise<void> {
    const { data } = message;
    const flag = data.userInfo ? data.flag : data.all ? 0 : 1;
    if (!data.userInfo) rememberForAll(message.type, !flag);
    apply(message, flag);
    if (withdrawals.delete(message.id)) return;
    try {
      await store(message, flag);
      onStored(message);
    } catch (refusal) {
      toast.error(failureText(refusal));
      const before: Flag = flag ? 0 : 1;
      const all = data.userInfo ? {} : { all: !before };
      const request = { type: message.type, data: { ...data, ...all, flag: before } } as RightMessage;
      const withdrawal = quorvoMsg.sentCustomMsg(request);
      if (withdrawal) withdrawals.add(withdrawal.id);
    }
  }

  /** The last order to all, until the class is over. */
  function rememberForAll(type: RightKind, isAllowed: boolean): void {
    const key = type === Kinds.AUTH_BOARD_MSG ? 'boardAuthAll' : 'micAuthAll';
    localStorage.setItem(key, isAllowed ? '1' : '0');
    useAuthModule().commit('setAuthObj', { type, status: isAllowed });
  }

  async function changeSeveralOnBoard(flag: Flag, userList: readonly Member[]): Promise<void> {
    const isSharing =
      useScreenShareModule().getIsSingleShare || useScreenShareMemberModule().checkedMemberIds.length > 0;
    try {
      await courseManage.batchUpdatePodiumState(flag, userList, self.selfIsStaff);
      if (!isSharing) toast.success(t('c_successfulOperation'));
    } catch (refusal) {
      toast.error(failureText(refusal));
    }
  }

  const subscriptions = [
    ...([Kinds.AUTH_CAMERA_MSG, Kinds.AUTH_MIC_MSG, Kinds.AUTH_BOARD_MSG] as const).map((kind) =>
      quorvoMsg.on(`sendCustomSuccess-${kind}`, (message) => void changeRight(message)),
    ),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.UPTO_ON_BOARD_MSG}`, ({ data }) => {
      if (data.flag && data.onBoardDetail.mode === OnBoardMode.adaptive) {
        toast.success(t('c_successfulOperation'));
      }
    }),
    quorvoMsg.on(
      `sendCustomSuccess-${Kinds.BATCH_ON_BOARD_MSG}`,
      ({ data }) => void changeSeveralOnBoard(data.flag, data.userList),
    ),
  ];
  onScopeDispose(() => subscriptions.forEach((stop) => stop()));
}
