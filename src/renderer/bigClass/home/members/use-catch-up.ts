import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds, MEMBER_ORDERS, RIGHTS_FOR_ALL, rightsForAll } from '@classroom/constants';
import {
  useAuthModule,
  useClassGlobalModule,
  usePersonalInfoModule,
  useUsersModule,
  type OwnRecord,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { ORDER_KINDS } from '../../orders/order-messages';
import { hearOfList } from '../../orders/use-missed-orders';
import { useClassroom } from '../../page';
import { followLesson } from '../../services/class/follow-lesson';
import { useEntryQuestion } from '../../use-entry-question';

const ORDERS = [
  ...ORDER_KINDS,
  Kinds.HIDE_VIDEO_AREA_MSG,
  Kinds.LESSON_STATE_MSG,
  Kinds.BEGIN_CLASS_MSG,
] as const;

/**
 * Brings this client in step with the server: what was said while it entered or was cut off for long, or what a
 * member who has left never stored, is passed on as if it came now. `onDone` learns whether it was a return.
 */
export function useCatchUp(onDone: (isReturn: boolean) => void): (isReturn?: boolean) => Promise<boolean> {
  const { services } = useClassroom();
  const { user, courseManage, quorvoMsg, quorvoTim } = services;
  const self = usePersonalInfoModule();

  /** The old name would otherwise go to everybody with the own record. */
  function hearOfName({ user_id, user_name }: OwnRecord, before: Readonly<Partial<OwnRecord>>): void {
    if (user_name === before.user_name) return;
    quorvoTim.emit('handle-update-nickname', { lesson_user_id: user_id, new_nickname: user_name });
  }

  /** Switches for everybody, and changes without a message to the room. */
  function readSwitches(own: OwnRecord): void {
    self.commit('setIsAllowAlterNickname', own.global_update_nickname);
    self.changeForbidWordState(own.is_forbid_words);
    useClassGlobalModule().commit('setGlobalForbidWords', own.global_forbid_words);
    quorvoMsg.hear({ type: Kinds.HIDE_VIDEO_AREA_MSG, data: { state: Boolean(own.is_hidden_video) } });
    services.lesson.changeLocalLessonData(rightsForAll(own));
    if (!user.isStaff()) return;
    for (const { kind: type, forAll } of RIGHTS_FOR_ALL.map((right) => MEMBER_ORDERS[right])) {
      useAuthModule().commit('setAuthObj', { type, status: !own[forAll.field] });
    }
  }

  async function ask() {
    // The request also tells the server that this member is here.
    const [{ self: own }] = await Promise.all([user.getEntryInfo(), courseManage.getPlatformNumber()]);
    const askedAt = steadyNow();
    return { own, askedAt, list: await user.getUserList() };
  }

  function show({ own, list, askedAt }: Awaited<ReturnType<typeof ask>>, isReturn: boolean): void {
    const before = { ...self.userInfo };
    user.showUserList(list, askedAt);
    followLesson(services, own);
    const now = findMember(useUsersModule().users, own.user_id);
    if (now) hearOfList(services, now);
    hearOfName(own, before);
    readSwitches(own);
    onDone(isReturn);
  }

  return useEntryQuestion({ ask, show, changedBy: ORDERS });
}
