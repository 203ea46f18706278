/*
 * Carries the end of a class from the user's choice to the messages about it. `classOver` either
 * hands the wish on through `request` or ends the class through `courseManage`; its outcome
 * arrives separately, in the two events registered below. Whether the finish dialog is open is
 * held in the root store, and `isFinishing` also turns false once the class is over, even if
 * nobody closed the dialog.
 */
import { computed } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { usePersonalInfoModule, useRootStore, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { useRequestOfAssistant, type RequestToTeacher } from './assistant-requests';
import { topBarText } from './texts';

const LONGEST_NAME = 8;

/** Ends the class, or lets the teacher's client do it, and tells who did. */
export function useClassEnd(request: RequestToTeacher) {
  const { services, ipc } = useClassroom();
  const { courseManage } = services;
  const root = useRootStore();

  useRequestOfAssistant('classOver', (userId) => {
    const userName = findMember(useUsersModule().users, userId)?.user_name ?? '';
    void classOver({ userId, userName });
  });

  async function classOver(by?: { userId: string; userName: string }): Promise<void> {
    // `by` is set when an assistant has asked, so that the end is put down to him. A request that
    // is sent on carries the own user's id and name.
    const { user_id: userId = '', user_name: userName = '' } = usePersonalInfoModule().getUserInfo;
    if (request.isNeeded()) request.send({ action: 'classOver', userId, userName });
    else await courseManage.classOver(by ?? { userId, userName });
  }

  function showOverStep(step: 'classOverSuccess' | 'classOverFail', message?: string): void {
    // A failed end returns here, so the close flag and the board stay as they were and the class
    // can go on. An empty message also falls back to the general text.
    if (step === 'classOverFail') {
      toast.error(message || topBarText('notEnded'));
      return;
    }
    services.learnReport.sendCustomDot();
    ipc.changeBigClassCloseFlag(0);
    services.quorvoBoard?.classOver();
  }

  function classOverTips({ userName = '' }: { userName?: string }): void {
    // Eight characters are shown whole; the nine of "Alexander" become "Alexande...".
    const name = userName.length > LONGEST_NAME ? `${userName.slice(0, LONGEST_NAME)}...` : userName;
    const text = t('c_classOverTips');
    // The replacement is a function because a plain string would have `$&` in a name read as a
    // pattern. Without a name the placeholder goes together with its quotation marks.
    toast.info(name ? text.replace('{x}', () => name) : text.replace('“{x}”', ''));
  }

  endWithScope(
    courseManage.on('class-over-callback', showOverStep),
    courseManage.on('classOver-tips', classOverTips),
  );

  const setFinishing = (isShown: boolean) => root.commit('setClassOverDialogState', isShown);
  return {
    isFinishing: computed(() => root.getClassOverDialogState && !root.afterClass),
    /** Lets the user choose between a break and the end. */
    openFinish: () => setFinishing(true),
    closeFinish: () => setFinishing(false),
    classOver,
  };
}
