import { ImCustomMsgKinds as Kinds, type ClassMessage } from '@classroom/constants';
import {
  useAuthModule,
  useClassGlobalModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
  type OwnRecord,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { LessonStates } from '@foundation/constants';
import { useClassroom } from '../page';

/** The podium first: the rights depend on it. */
const OWN_RIGHTS = [
  { type: Kinds.UPTO_PLATFORM_MSG, stateType: 'on_platform' },
  { type: Kinds.AUTH_CAMERA_MSG, stateType: 'is_forbid_camera' },
  { type: Kinds.AUTH_MIC_MSG, stateType: 'is_forbid_microphone' },
  { type: Kinds.AUTH_BOARD_MSG, stateType: 'is_forbid_board' },
] as const;

/**
 * Resynchronises the room after a disconnect that was too long for the channels to repeat missed messages:
 * loads the server's state again and passes missed orders on as if they came now.
 */
export function useCatchUp(): () => Promise<void> {
  const { services, ipc } = useClassroom();
  const { user, quorvoMsg, quorvoTim } = services;
  const self = usePersonalInfoModule();
  const root = useRootStore();

  function hear(message: ClassMessage): void {
    const emit = quorvoMsg.emit.bind(quorvoMsg) as (event: string, message: ClassMessage) => void;
    emit(`getCustomMsg-${message.type}`, message);
  }

  function hearOfLesson({
    lesson_state: state,
    stop_time,
    current_time,
    actual_start_time,
  }: OwnRecord): void {
    if (state === LessonStates.AFTER_CLASS && !root.afterClass) quorvoTim.emit('class-class-over');
    if (state !== LessonStates.IN_CLASS || root.inClass) return;
    // The class has run for a while: its clock doesn't begin at zero.
    self.commit('setClassTimes', { current_time, actual_start_time });
    services.lesson.changeLocalLessonData({ stop_time });
    hear({ type: Kinds.LESSON_STATE_MSG, data: { lessonState: state } });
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

  return async function catchUp(): Promise<void> {
    const before = { ...self.userInfo };
    try {
      // It also tells the server that this member is here again.
      const { self: own } = await user.getEntryInfo();
      await user.getOperateAuthUserList();
      hearOfLesson(own);
      hearOfRights(own, before);
      readSwitches(own);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
    }
    services.quorvoBoard?.board.refresh();
  };
}
