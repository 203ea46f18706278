/*
 * Announces the own user to the room, takes in members who announce themselves and clears up after
 * those who leave. On a first entry the announcement goes out at once and the catch-up with the
 * server follows; on a return the catch-up comes first and its callback announces. `isWelcomed` is
 * shared by both paths: it tells a first entry from a return, and keeps a second announcement from
 * welcoming the user again.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { findMember, isAssistantMember, isStudentMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { ListedRoles } from '@common/roles';
import { LessonStates } from '@foundation/constants';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { terminalType } from '../../services/user-service';
import { useCatchUp } from './use-catch-up';
import { useEnterTips } from './use-enter-tips';
import { useLeftOrders } from './use-left-orders';

interface Reactions {
  /** A student is here, perhaps before the class. */
  onArrival(): void;
  /** Called while the member's record still says what he did. */
  onDeparture(userId: string): void;
  /** After a long break, once the own rights are known again. */
  onReturn(): void;
  /** A teacher or assistant may have left orders that only the room has heard: the server decides. */
  onLeftOrders(): void;
}

/** Announces the own user to the room, and follows who comes and goes. */
export function useMemberArrival({ onArrival, onDeparture, onReturn, onLeftOrders }: Reactions): void {
  const { services } = useClassroom();
  const { quorvoMsg, quorvoTim } = services;
  const classGlobal = useClassGlobalModule();
  const operate = useOperateAuthModule();
  const self = usePersonalInfoModule();
  const tips = useEnterTips();
  // On a return this is the only place that announces, after the server's answer has been passed
  // on and `onReturn` has run.
  const catchUp = useCatchUp((isReturn) => {
    if (!isReturn) return;
    onReturn();
    announce();
  });
  useLeftOrders(() => {
    void catchUp();
    onLeftOrders();
  });
  let isWelcomed = false;

  function enter(hasEntered: boolean): void {
    const isReturn = isWelcomed;
    if (!isReturn) announce();
    // A first entry asks whatever `hasEntered` says. Later only true leads to a question: a
    // `txim-init` with false after the welcome does nothing here.
    if (hasEntered || !isReturn) void catchUp(isReturn);
  }

  function announce(): void {
    const own = services.user.getUserInfo() as MemberRecord;
    const role = services.user.isTeacherRole() ? ListedRoles.TEACHER : ListedRoles.STUDENT_OR_ASSISTANT;
    // What follows the spread wins over the stored record: the room hears `is_online: 1` even if
    // the record says 0.
    const userInfo = { ...own, is_online: 1, terminal_type: terminalType(), role } as const;
    quorvoMsg.sentCustomMsg({ type: Kinds.STUDENT_INFO, data: { userInfo } });
    // Has to come before `isWelcomed` is set. Who enters before the class gets no welcome, then or
    // at a later announcement; `followState` tells him where he stands when the class begins.
    if (role !== ListedRoles.TEACHER && useRootStore().inClass && !isWelcomed) welcome(userInfo);
    isWelcomed = true;
  }

  function welcome(own: MemberRecord): void {
    if (own.on_platform) toast.success(t('c_onStageCanInteract'));
    else if (isAssistantMember(own)) toast.info(t('c_downStageTA'));
    else toast.info(t('c_downstageedMsg'));
  }

  function receive(member: MemberRecord): void {
    // Comes first, so that `onArrival` and the chat line follow once the member has been handed to
    // the store.
    operate.addNewUser(member);
    onArrival();
    tips.tellArrival(member);
  }

  function leave(userId: string): void {
    const member = findMember(useUsersModule().users, userId);
    // Without a record there is nothing to clear up or to tell, and a leave told of the own user
    // must not take him out of his own room.
    if (!member || userId === self.getSelfUserId) return;
    onDeparture(userId);
    if (classGlobal.getNewOnBoardIdsList.includes(userId)) operate.removeOnBoardId(userId);
    const isOnPodium = classGlobal.onPlatformUserIdList.includes(userId);
    // A student is taken off only if he is listed on the podium; for an assistant the removal runs
    // either way.
    if (isAssistantMember(member) || (isStudentMember(member) && isOnPodium))
      operate.removeOnPlatformId(userId);
    if (self.selfIsStaff && classGlobal.getIsOpenCarousel) {
      classGlobal.commit('REMOVE_NEXT_ON_PLATFORM_IDS_LIST', userId);
    }
    operate.offlineUser({ userId, stateType: 'is_online', flag: 0 });
    tips.tellDeparture(member);
  }

  async function followState(lessonState: number): Promise<void> {
    // Awaited for any state, and before the look at the podium below, which should see the rights
    // as they are after the answer. Staff get no toast.
    await services.user.getOperateAuthUserList();
    if (lessonState !== LessonStates.IN_CLASS || self.selfIsStaff) return;
    const isOnPodium = findMember(useUsersModule().users, self.getSelfUserId)?.on_platform;
    if (isOnPodium) toast.success(t('c_courseStartsCanInteractive'));
    else toast.info(t('c_raiseHandsGoOnStage'));
  }

  // `gateway-alone` goes the same way as a complete entry: it announces if nothing has been
  // announced yet, and otherwise counts as a return.
  endWithScope(
    quorvoMsg.on('txim-init', enter),
    quorvoMsg.on('gateway-alone', () => enter(true)),
    quorvoMsg.on(`getCustomMsg-${Kinds.STUDENT_INFO}`, ({ data }) => data.userInfo && receive(data.userInfo)),
    quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, ({ data }) => void followState(data.lessonState)),
    // His arrival may still be waiting for its check.
    quorvoTim.on('user-leave-room', ({ userId }) => quorvoMsg.inOrder(() => leave(userId))),
  );
}
