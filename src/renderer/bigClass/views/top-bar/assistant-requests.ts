/*
 * Carries an assistant's wish to begin or end the class to the teacher's client, and acts on it
 * there. send() marks the request as pending; a change of the lesson state, a call of settle(),
 * the time limit or the end of the scope clears it. On the receiving side the reaction runs for a
 * teacher and gets the sender's id.
 */
import { onScopeDispose, ref, watch } from 'vue';
import type { ClassMessages, ImCustomMsgKinds } from '@classroom/constants';
import { useRootStore } from '@classroom/store';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { useColleagues } from './colleagues';
import { topBarText } from './texts';

type Request = Extract<
  ClassMessages[typeof ImCustomMsgKinds.NOTIFICATION_TEACHER_MSG],
  { action: 'classBegin' | 'classOver' }
>;

const LONGEST_REPLY_MS = 20_000;

/** The assistant's side: while the teacher is here, his client begins and ends the class. */
export function useRequestToTeacher() {
  const { user } = useClassroom().services;
  const root = useRootStore();
  const { tellStaff, isTeacherOnline } = useColleagues({});
  /** Until the teacher's client has carried it out. */
  const isPending = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  function settle(): void {
    clearTimeout(timer);
    isPending.value = false;
  }
  // Any change of the lesson state ends the wait, even one that did not come from this request.
  watch(() => root.lessonState, settle);
  onScopeDispose(settle);

  return {
    isPending,
    settle,
    isNeeded: () => user.isAssistantRole() && isTeacherOnline(),
    send(request: Request): void {
      // Stops the timer of an earlier request, which would otherwise cut the new wait short with a
      // warning.
      settle();
      isPending.value = true;
      timer = setTimeout(() => {
        settle();
        toast.warning(topBarText('noReply'));
      }, LONGEST_REPLY_MS);
      tellStaff(request);
    },
  };
}

export type RequestToTeacher = ReturnType<typeof useRequestToTeacher>;

/** The teacher's side: carries out what an assistant asks for. */
export function useRequestOfAssistant(
  action: Request['action'],
  carryOut: (assistantId: string) => void,
): void {
  const { user } = useClassroom().services;
  const react = (_data: unknown, senderId: string) => user.isTeacherRole() && carryOut(senderId);
  useColleagues({ [action]: react });
}
