import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import {
  useAuthModule,
  useClassGlobalModule,
  usePersonalInfoModule,
  useUsersModule,
  type OwnRecord,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { useClassroom } from '../../page';
import { followLesson } from '../../services/class/follow-lesson';
import { useEntryQuestion } from '../../use-entry-question';

/** The podium first: the rights depend on it. */
const OWN_RIGHTS = [
  { type: Kinds.UPTO_PLATFORM_MSG, stateType: 'on_platform' },
  { type: Kinds.AUTH_CAMERA_MSG, stateType: 'is_forbid_camera' },
  { type: Kinds.AUTH_MIC_MSG, stateType: 'is_forbid_microphone' },
  { type: Kinds.AUTH_BOARD_MSG, stateType: 'is_forbid_board' },
] as const;
const ORDERS = [
  ...OWN_RIGHTS.map(({ type }) => type),
  Kinds.FORBIDDEN_WORD_MSG,
  Kinds.FORBIDDEN_WORD_ALL_MSG,
  Kinds.HIDE_VIDEO_AREA_MSG,
  Kinds.UPTO_ON_BOARD_MSG,
  Kinds.BATCH_ON_BOARD_MSG,
  Kinds.LESSON_STATE_MSG,
  Kinds.BEGIN_CLASS_MSG,
];

/**
 * Brings this client in step with the server: what was said while it entered or was cut off for long, or what a
 * member who has left never stored, is passed on as if it came now. `onDone` learns whether it was a return.
 */
export function useCatchUp(onDone: (isReturn: boolean) => void): (isReturn?: boolean) => Promise<boolean> {
  const { services } = useClassroom();
  const { user, courseManage, quorvoMsg, quorvoTim } = services;
  const self = usePersonalInfoModule();

  function hearOfRights(listed: Readonly<MemberRecord>): void {
    // A copy: whoever hears of the podium gives the member there his usual rights.
    const now = { ...listed };
    for (const { type, stateType } of OWN_RIGHTS) {
      const flag = now[stateType];
      if (flag === self.userInfo[stateType]) continue;
      quorvoMsg.hear({ type, data: { userInfo: { ...now }, stateType, flag } } as ClassMessage);
    }
  }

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
    const { global_forbid_microphone, global_forbid_board } = own;
    services.lesson.changeLocalLessonData({ global_forbid_microphone, global_forbid_board });
    if (!user.isStaff()) return;
    const { commit } = useAuthModule();
    commit('setAuthObj', { type: Kinds.AUTH_MIC_MSG, status: !global_forbid_microphone });
    commit('setAuthObj', { type: Kinds.AUTH_BOARD_MSG, status: !global_forbid_board });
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
    if (now) hearOfRights(now);
    hearOfName(own, before);
    readSwitches(own);
    onDone(isReturn);
  }

  return useEntryQuestion({ ask, show, changedBy: ORDERS });
}
