import { computed, watch, type Ref } from 'vue';
import { useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { formatDate } from '@foundation/utilities/time';
import { useClassroom } from '../../page';

/** So long before the planned end the server asks whether the class shall go on, while it can. */
const QUESTION_SECONDS = 300;
/** The question comes within this time. */
const PATIENCE_SECONDS = 10;
const NOTICE_MS = 30_000;

/** The planned end of the class. */
export function usePlannedEnd() {
  const { lesson } = useClassroom().services;
  const planned = () => lesson.getLessonData('stopTime').stopTime;
  const clock = () => formatDate('hh:mm', new Date(planned()));
  return { planned, clock, text: () => t('c_AutoEnd').replace('{x}', clock()) };
}

/**
 * A class that cannot be prolonged any more ends by itself: the teaching side is told five minutes before. `rangeTime`:
 * seconds that the class has run.
 */
export function useEndNotice(rangeTime: Readonly<Ref<number>>): void {
  const { courseManage, quorvoTim, user } = useClassroom().services;
  const root = useRootStore();
  const end = usePlannedEnd();
  /** The planned end that was announced, or asked about: such a class runs on without an answer. */
  let known = '';
  let notice: Toast | undefined;

  function tell(): void {
    const planned = end.planned();
    if (!user.isStaff() || known === planned) return;
    known = planned;
    notice = toast.warning(end.text(), { duration: NOTICE_MS, untilSeen: true });
  }

  const left = computed(() => (root.inClass ? courseManage.getOverTime() - rangeTime.value : 0));
  /** Who comes later can't know whether there was a question: the server tells him. */
  let wasHere = false;
  watch(left, (now) => (wasHere ||= now > QUESTION_SECONDS), { immediate: true });
  const isNear = computed(() => left.value > 0 && left.value <= QUESTION_SECONDS - PATIENCE_SECONDS);
  watch(isNear, (isSo) => isSo && wasHere && tell());
  // Over, or moved by an administrator: looked up each second.
  const current = computed(() => (root.inClass && rangeTime.value >= 0 ? end.planned() : ''));
  watch(current, () => notice?.close());

  endWithScope(
    quorvoTim.on('class-ends-soon', tell),
    quorvoTim.on('class-delay-tips', () => {
      known = end.planned();
      notice?.close();
    }),
  );
}
