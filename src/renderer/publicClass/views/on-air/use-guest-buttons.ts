import { computed } from 'vue';
import { t } from '@foundation/language';
import { usePublicClass } from '../../page';
import {
  ownUserId,
  useMulTeachersModule,
  useStatusBarModule,
  useTimersModule,
  type TeacherStatus,
} from '../../store';

/** A guest's way onto the stage of a round table, and down again: one step at a time. */
export function useGuestButtons() {
  const { guest } = usePublicClass().services.stage;
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const timers = useTimersModule();
  const isRunning = (name: TeacherStatus) => Boolean(timers.timers[ownUserId()]?.left[name]);

  const step = computed(() => {
    if (teachers.onStage) return { label: t('l_endChat'), run: () => guest.leave() };
    if (isRunning('appling')) return { label: t('l_cancelRequest'), run: () => guest.cancelApplication() };
    // An invited teacher answers the invitation.
    if (isRunning('beInviting')) return undefined;
    return { label: t('l_applyConnect'), run: () => guest.apply(), isApplication: true };
  });
  const whyNot = computed(() => {
    if (!step.value?.isApplication) return '';
    if (bar.serviceNotReady) return t('l_serviceFailToApply');
    return teachers.hostEnter ? '' : t('l_waitRemind');
  });
  return { step, whyNot };
}
