/*
 * Takes a class from the question to its start and reports the outcome. askToBegin checks the
 * right to begin, asks, checks again, and then either sends a request to the teacher's client or
 * begins directly. The steps come back through class-begin-callback; a failure is shown here and
 * passed on to the colleagues. There the classBeginFail reaction ends the wait of the assistant
 * who asked.
 */
import { onScopeDispose } from 'vue';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import type { ClassBeginStep } from '../../services/class/class-controller';
import { useRequestOfAssistant, type RequestToTeacher } from './assistant-requests';
import { useColleagues } from './colleagues';
import { topBarText } from './texts';

/** The server's code for a class whose planned time has passed. */
const TIME_HAS_PASSED = 1002;

/** Begins the class, or lets the teacher's client do it, and tells how it went. */
export function useClassBegin(request: RequestToTeacher) {
  const { courseManage, user } = useClassroom().services;
  const root = useRootStore();
  const self = usePersonalInfoModule();
  /** The assistant whose wish to begin the teacher's client follows. */
  let requestedBy: Readonly<MemberRecord> | null = null;
  // The failure toast on display, kept so that a success, a newer failure or leaving can close it.
  let recordingFailure: Toast | undefined;

  const { memberOf, ownMember, tellStaff, isTeacherOnline } = useColleagues({
    classBeginFail({ operationObject, errorInfo }) {
      if (!errorInfo) return;
      // The reason is shown just to the assistant whose request failed; the code below concerns
      // all staff who hear of it.
      if (operationObject?.user_id === self.getSelfUserId) {
        request.settle();
        toast.error(errorInfo.msg);
      }
      if (errorInfo.code === TIME_HAS_PASSED) root.commit('setEndTime', -1);
    },
  });

  useRequestOfAssistant('classBegin', (assistantId) => {
    // Remembered before the class begins, because a failure is reported together with this member.
    requestedBy = memberOf(assistantId) ?? null;
    void courseManage.classBegin();
  });

  /** Assistants need the teacher, or the shop's leave to begin without one. */
  function mayBegin(): boolean {
    const isAllowed = isTeacherOnline() || self.getUserInfo.is_open_assistant_start === 1;
    if (!isAllowed) toast.warning(t('c_waitTutorInClassToStart'));
    return isAllowed;
  }

  async function askToBegin(): Promise<void> {
    if (!mayBegin()) return;
    const isSure = await isConfirmed({ title: t('c_isStartClass'), width: 320, type: 'error' });
    // While the question was open a colleague may have begun the class or the teacher may have
    // left, so both are checked again.
    if (!isSure || root.inClass || !mayBegin()) return;
    if (request.isNeeded()) request.send({ action: 'classBegin', operationObject: ownMember() });
    else await courseManage.classBegin();
  }

  function showBeginStep(step: ClassBeginStep, error?: unknown): void {
    // The Record type demands a handler for every step but the success, so a new step cannot be
    // forgotten.
    const steps: Record<Exclude<ClassBeginStep, 'classBeginSuccess'>, () => void> = {
      classBeginFail() {
        const msg = failureText(error);
        const { code } = error as { code?: number };
        toast.error(msg);
        // While no assistant has asked, operationObject is null: no receiver takes the failure for
        // its own, but the code still reaches them.
        tellStaff({ action: 'classBeginFail', operationObject: requestedBy, errorInfo: { msg, code } });
      },
      sentImFail: () => toast.error(topBarText('notTold')),
      startRecordSuccess() {
        recordingFailure?.close();
        if (user.isTeacherRole()) toast.success(t('c_recordingStartSuccessfully'));
      },
      startRecordFail() {
        // The offer to try again is for the teacher; others are not told of this step.
        if (!user.isTeacherRole()) return;
        const onOptionClick = () => void courseManage.startCourseRecord();
        // Closes the previous failure first, so repeated attempts do not pile up toasts.
        recordingFailure?.close();
        const failure = { message: t('c_recordingFailedTip'), button: t('c_tryAgain'), onOptionClick };
        recordingFailure = toast.error(failure);
      },
      startRecordFailNever: () => toast.error(t('c_recordingFailedSwitchLocallyTip')),
    };
    if (step !== 'classBeginSuccess') steps[step]();
  }
  onScopeDispose(courseManage.on('class-begin-callback', showBeginStep));
  // The toast would otherwise outlast the bar, with a button that still starts a recording.
  onScopeDispose(() => recordingFailure?.close());

  return { askToBegin };
}
