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
/** The last planned end that was asked about: such a class runs on without an answer, also after a reload. */
const ASKED_KEY = 'askedClassEnd';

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
  let told = '';
  let notice: Toast | undefined;

  function tell(): void {
    const planned = end.planned();
    if (!user.isStaff() || [told, localStorage.getItem(ASKED_KEY)].includes(planned)) return;
    told = planned;
    notice = toast.warning(end.text(), { duration: NOTICE_MS, untilSeen: true });
  }

  const isUnasked = computed(() => {
    const length = courseManage.getOverTime();
    const left = length - rangeTime.value;
    // A class that has begun later is not asked about, and runs on.
    const couldBeAsked = length >= QUESTION_SECONDS;
    return root.inClass && couldBeAsked && left > 0 && left <= QUESTION_SECONDS - PATIENCE_SECONDS;
  });
  watch(isUnasked, (isNear) => isNear && tell(), { immediate: true });
  // Over, or moved by an administrator: looked up each second.
  const current = computed(() => (root.inClass && rangeTime.value >= 0 ? end.planned() : ''));
  watch(current, () => notice?.close());

  endWithScope(
    quorvoTim.on('class-ends-soon', tell),
    quorvoTim.on('class-delay-tips', () => {
      localStorage.setItem(ASKED_KEY, end.planned());
      notice?.close();
    }),
  );
}
