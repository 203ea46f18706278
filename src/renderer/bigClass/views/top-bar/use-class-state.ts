/*
 * Turns the lesson's state and the user's role into one button: its label, its look and what a
 * press does. One `request` is shared by beginning and ending, so a pending wish of either kind
 * blocks the button for both. `useLeaving` gets `openFinish`, which lets the window's close button
 * lead staff to the same finish dialog.
 */
import { computed } from 'vue';
import { useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { useRequestToTeacher } from './assistant-requests';
import { useClassBegin } from './use-class-begin';
import { useClassEnd } from './use-class-end';
import { useLeaving } from './use-leaving';

/** The one button that begins the class, ends it or leaves it. */
export function useClassState(stopScreenShare: () => void) {
  const { courseManage, user } = useClassroom().services;
  const root = useRootStore();
  const request = useRequestToTeacher();
  const { askToBegin } = useClassBegin(request);
  const { isFinishing, openFinish, closeFinish, classOver } = useClassEnd(request);
  const { leave, askToLeave, controlsShare, onlyOutRoom } = useLeaving(openFinish, stopScreenShare);

  // Strictly below zero: an end time of 0 hasn't passed yet. The class clock commits -1 when its
  // count to the end runs out.
  const hasTimePassed = computed(() => root.getEndTime < 0);
  const label = computed(() => {
    if (root.afterClass || root.lessonState === '') return '';
    if (!user.isStaff()) return t('c_logoutClassroom');
    return t(root.inClass ? 'c_endCourse' : 'c_startClass');
  });
  // "faint" is no more than a look: the button can still be pressed, and before the class a press
  // explains why it can't begin.
  const look = computed(() => {
    if (!user.isStaff()) return 'leave';
    if (root.inClass) return 'end';
    return root.beforeClass || hasTimePassed.value ? 'faint' : 'begin';
  });

  const isBusy = computed(() => courseManage.change.value !== '' || request.isPending.value);

  async function handleClassState(): Promise<void> {
    if (isBusy.value) return;
    const isStaff = user.isStaff();
    // Comes before the toast below, so staff who press after the planned end of a class that never
    // began get no message at all.
    if (isStaff && !root.inClass && !root.afterClass && hasTimePassed.value) return;
    // The order matters: the role is looked at only once the stage is known. In class staff get
    // the finish dialog and others a question, while outside it others leave without being asked.
    if (root.beforeClass) toast.error(t('c_cannotStartOver30Minute'));
    else if (root.interactiveStage) await (isStaff ? askToBegin() : leave());
    else if (root.inClass && isStaff) openFinish();
    else if (root.inClass) await askToLeave();
    else if (!isStaff) await leave();
  }

  return {
    label,
    look,
    /** A begin or an end is on its way. */
    isBusy,
    /** The server is silent, and is asked again. */
    isUnanswered: computed(() => courseManage.change.value === 'unanswered'),
    handleClassState,
    isFinishing,
    closeFinish,
    classOver,
    controlsShare,
    onlyOutRoom,
  };
}
