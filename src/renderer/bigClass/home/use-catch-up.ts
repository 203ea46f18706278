import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import {
  useAuthModule,
  useClassGlobalModule,
  usePersonalInfoModule,
  useUsersModule,
  type OwnRecord,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { HttpFailure } from '@foundation/http';
import { useClassroom } from '../page';
import { followLesson } from '../services/class/follow-lesson';

/** The podium first: the rights depend on it. */
const OWN_RIGHTS = [
  { type: Kinds.UPTO_PLATFORM_MSG, stateType: 'on_platform' },
  { type: Kinds.AUTH_CAMERA_MSG, stateType: 'is_forbid_camera' },
  { type: Kinds.AUTH_MIC_MSG, stateType: 'is_forbid_microphone' },
  { type: Kinds.AUTH_BOARD_MSG, stateType: 'is_forbid_board' },
] as const;

/**
 * Resynchronises the room after a disconnect that was too long for the channels to repeat missed messages:
 * loads the server's state again and passes missed orders on as if they came now. False when the server could
 * not be asked.
 */
export function useCatchUp(): () => Promise<boolean> {
  const { services, ipc } = useClassroom();
  const { user, quorvoMsg, quorvoTim } = services;
  const self = usePersonalInfoModule();

  function hear(message: ClassMessage): void {
    const emit = quorvoMsg.emit.bind(quorvoMsg) as (event: string, message: ClassMessage) => void;
    emit(`getCustomMsg-${message.type}`, message);
  }

  function hearOfRights(own: OwnRecord, before: Readonly<Partial<OwnRecord>>): void {
    const userInfo = findMember(useUsersModule().users, own.user_id);
    if (!userInfo) return;
    for (const { type, stateType } of OWN_RIGHTS) {
      const flag = own[stateType];
      if (flag === before[stateType]) continue;
      hear({ type, data: { userInfo: { ...userInfo }, stateType, flag } } as ClassMessage);
    }
  }

  /** The old name would otherwise go to everybody with the own record. */
  function hearOfName({ user_id, user_name }: OwnRecord, before: Readonly<Partial<OwnRecord>>): void {
    if (user_name === before.user_name) return;
    quorvoTim.emit('handle-update-nickname', { lesson_user_id: user_id, new_nickname: user_name });
  }

  /** What is switched for everybody, or without a word to the room. */
  function readSwitches(own: OwnRecord): void {
    self.commit('setIsAllowAlterNickname', own.global_update_nickname);
    self.changeForbidWordState(own.is_forbid_words);
    useClassGlobalModule().commit('setGlobalForbidWords', own.global_forbid_words);
    hear({ type: Kinds.HIDE_VIDEO_AREA_MSG, data: { state: Boolean(own.is_hidden_video) } });
    if (!user.isStaff()) return;
    const { global_forbid_microphone, global_forbid_board } = own;
    services.lesson.changeLocalLessonData({ global_forbid_microphone, global_forbid_board });
    const { commit } = useAuthModule();
    commit('setAuthObj', { type: Kinds.AUTH_MIC_MSG, status: !global_forbid_microphone });
    commit('setAuthObj', { type: Kinds.AUTH_BOARD_MSG, status: !global_forbid_board });
  }

  return async function catchUp(): Promise<boolean> {
    const before = { ...self.userInfo };
    try {
      // It also tells the server that this member is here again.
      const { self: own } = await user.getEntryInfo();
      await user.getOperateAuthUserList();
      followLesson(services, own);
      hearOfRights(own, before);
      hearOfName(own, before);
      readSwitches(own);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      if (error instanceof HttpFailure) return false;
    }
    services.quorvoBoard?.board.refresh();
    return true;
  };
}
