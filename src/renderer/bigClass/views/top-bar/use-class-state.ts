import { computed, onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, type ClassMessages } from '@classroom/constants';
import {
  useClassGlobalModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareModule,
  useUsersModule,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { LessonStates } from '@foundation/constants';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed, toast } from '@foundation/ui';
import { HALF_HOUR_SECONDS } from '@foundation/utilities/time';
import { useClassroom } from '../../page';
import type { ClassBeginStep } from '../../services/class/class-controller';
import { topBarText } from './texts';
import type { ClassClock } from './use-class-clock';

/** Questions that another's class action answers. */
export const CLASS_QUESTION = 'close-after-class';
const SHARE_STOP_MS = 1000;
const LONGEST_NAME = 8;
/** The server's code for a class whose planned time has passed. */
const TIME_HAS_PASSED = 1002;

type ClassAction = ClassMessages[typeof Kinds.NOTIFICATION_TEACHER_MSG];

/** Begins, ends and leaves the class, and tells how it went. */
export function useClassState(clock: ClassClock, stopScreenShare: () => void) {
  const { services, ipc } = useClassroom();
  const { courseManage, quorvoMsg, user } = services;
  const root = useRootStore();
  const self = usePersonalInfoModule();
  const sharing = useScreenShareModule();

  const isTeacherOnline = () =>
    user.isTeacherRole() || Boolean(useClassGlobalModule().getNewTeacher?.is_online);
  const ownMember = () => findMember(useUsersModule().users, self.getSelfUserId);
  const tellStaff = (data: ClassAction) =>
    quorvoMsg.sentCustomMsg({ type: Kinds.NOTIFICATION_TEACHER_MSG, data });
  /** The assistant whose wish to begin the teacher's client follows. */
  let requestedBy: ReturnType<typeof ownMember> | null = null;

  const hasTimePassed = computed(() => root.getEndTime < 0);
  const label = computed(() => {
    if (root.afterClass || root.lessonState === '') return '';
    if (!user.isStaff()) return t('c_logoutClassroom');
    return t(root.inClass ? 'c_endCourse' : 'c_startClass');
  });
  const look = computed(() => {
    if (!user.isStaff()) return 'leave';
    if (root.inClass) return 'end';
    return root.beforeClass || hasTimePassed.value ? 'faint' : 'begin';
  });

  async function handleClassState(): Promise<void> {
    const isStaff = user.isStaff();
    if (isStaff && !root.inClass && !root.afterClass && hasTimePassed.value) return;
    if (root.beforeClass) toast.error(t('c_cannotStartOver30Minute'));
    else if (root.interactiveStage) await (isStaff ? askToBegin() : leave());
    else if (root.inClass && isStaff) root.commit('setClassOverDialogState', true);
    else if (root.inClass) await askToLeave();
    else if (!isStaff) await leave();
  }

  /** Assistants need the teacher, or the shop's leave to begin without one. */
  function mayBegin(): boolean {
    const isAllowed = isTeacherOnline() || Number(self.getUserInfo.is_open_assistant_start) === 1;
    if (!isAllowed) toast.warning(t('c_waitTutorInClassToStart'));
    return isAllowed;
  }

  async function askToBegin(): Promise<void> {
    if (!mayBegin()) return;
    const isSure = await isConfirmed({ title: t('c_isStartClass'), width: 320, type: 'error' });
    if (!isSure || root.inClass || !mayBegin()) return;
    const own = ownMember();
    if (user.isAssistantRole() && isTeacherOnline() && own) {
      tellStaff({ action: 'classBegin', operationObject: own });
    } else await courseManage.classBegin();
  }

  const leave = () => courseManage.closeBigClass();

  async function askToLeave(): Promise<void> {
    // The close button may be pressed again while the question is open.
    dismissConfirm(CLASS_QUESTION);
    const question = {
      title: t('c_tips'),
      message: t('c_courseNotEndLeaveMsg'),
      confirmType: CLASS_QUESTION,
    };
    if (await isConfirmed(question)) await leave();
  }

  function controlsShare(): boolean {
    return sharing.getIsMultiShare && sharing.getControllerId === self.getSelfUserId;
  }

  /** Leaves without ending the class. */
  async function onlyOutRoom(): Promise<void> {
    if (controlsShare()) {
      stopScreenShare();
      await new Promise((done) => setTimeout(done, SHARE_STOP_MS));
    }
    await leave();
  }

  async function classOver(by?: { userId: string; userName: string }): Promise<void> {
    const { user_id: userId = '', user_name: userName = '' } = self.getUserInfo;
    if (user.isAssistantRole() && isTeacherOnline()) {
      tellStaff({ action: 'classOver', userId, userName });
      return;
    }
    await courseManage.classOver(by ?? { userId, userName });
  }

  function showBeginStep(step: ClassBeginStep, error?: unknown): void {
    const steps: Record<ClassBeginStep, () => void> = {
      classBeginSuccess: clock.beginClass,
      classBeginFail() {
        const msg = failureText(error);
        const { code } = error as { code?: number };
        toast.error(msg);
        const operationObject = requestedBy ?? null;
        tellStaff({ action: 'classBeginFail', operationObject, errorInfo: { msg, code } });
      },
      sentImFail: () => toast.error(topBarText('notTold')),
      startRecordSuccess() {
        if (user.isTeacherRole()) toast.success(t('c_recordingStartSuccessfully'));
      },
      startRecordFail() {
        if (!user.isTeacherRole()) return;
        const onOptionClick = () => void courseManage.startCourseRecord();
        toast.error({ message: t('c_recordingFailedTip'), button: t('c_tryAgain'), onOptionClick });
      },
      startRecordFailNever: () => toast.error(t('c_recordingFailedSwitchLocallyTip')),
    };
    steps[step]();
  }

  function showOverStep(step: 'classOverSuccess' | 'classOverFail', message?: string): void {
    if (step === 'classOverFail') {
      toast.error(message || topBarText('notEnded'));
      return;
    }
    services.learnReport.sendCustomDot();
    ipc.changeBigClassCloseFlag(0);
    services.quorvoBoard?.classOver();
  }

  function classOverTips({ userName = '' }: { userName?: string }): void {
    const name = userName.length > LONGEST_NAME ? `${userName.slice(0, LONGEST_NAME)}...` : userName;
    const text = t('c_classOverTips');
    toast.info(name ? text.replace('{x}', () => name) : text.replace('“{x}”', ''));
  }

  /** The question whether the class shall go on stands there while the own screen is shared. */
  function answerStatusBar(data: boolean): void {
    ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'class-delay-tip', { type: 'response', data });
  }

  /** Only what teachers and assistants say arrives here. */
  function handleClassAction(data: ClassAction, sender: string): void {
    if (!user.isStaff()) return;
    const name = findMember(useUsersModule().users, sender)?.user_name ?? '';
    switch (data.action) {
      case 'classBegin':
        if (!user.isTeacherRole()) return;
        requestedBy = findMember(useUsersModule().users, sender);
        void courseManage.classBegin();
        return;
      case 'classOver':
        if (user.isTeacherRole()) void classOver({ userId: sender, userName: name });
        return;
      case 'classBeginFail':
        if (!data.errorInfo) return;
        if (data.operationObject?.user_id === self.getSelfUserId) toast.error(data.errorInfo.msg);
        if (data.errorInfo.code === TIME_HAS_PASSED) root.commit('setEndTime', -1);
        return;
      case 'delayClass':
        courseManage.moveEnd(HALF_HOUR_SECONDS);
        toast.success(`${name} ${t('c_delay30')}`);
        dismissConfirm(CLASS_QUESTION);
        answerStatusBar(true);
        return;
      case 'notDelayClass':
        dismissConfirm(CLASS_QUESTION);
        answerStatusBar(false);
        toast.success(`${name} ${t('c_setAutoEnd').replace('{x}', () => data.stopTime)}`);
    }
  }

  /** The window's close button while the class is guarded. */
  async function answerCloseRequest(): Promise<void> {
    if (root.inClass && sharing.getIsSelfScreenSharing) {
      ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'passive-exit');
    } else if (!root.inClass) await leave();
    else if (user.isStaff()) root.commit('setClassOverDialogState', true);
    else await askToLeave();
  }

  const stops = [
    courseManage.on('class-begin-callback', showBeginStep),
    courseManage.on('class-over-callback', showOverStep),
    courseManage.on('classOver-tips', classOverTips),
    quorvoMsg.on(`getCustomMsg-${Kinds.NOTIFICATION_TEACHER_MSG}`, ({ data, userId }) =>
      handleClassAction(data, userId),
    ),
    ipc.registerIpcEvent('bigClassClose', () => void answerCloseRequest()),
  ];
  onScopeDispose(() => stops.forEach((stop) => stop()));

  return {
    label,
    look,
    isFinishing: computed(
      () => root.getClassOverDialogState && root.lessonState !== LessonStates.AFTER_CLASS,
    ),
    closeFinish: () => root.commit('setClassOverDialogState', false),
    controlsShare,
    handleClassState,
    onlyOutRoom,
    classOver,
    tellStaff,
    ownMember,
    answerStatusBar,
  };
}

export type ClassState = ReturnType<typeof useClassState>;
