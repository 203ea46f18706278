import { computed, onMounted, onScopeDispose, ref, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { useRootStore } from '@classroom/store';
import { bigClassKpiReport } from '@foundation/reports';
import { CountdownStatus, createCountdown } from '@foundation/ui';
import { formatDuration, HALF_HOUR_SECONDS, isWithinHalfHour } from '@foundation/utilities/time';
import { useClassroom } from '../../page';

const DAY_SECONDS = 86_400;

/** Until the class begins the clock counts to its planned start, then to its planned end. */
type Waiting = 'toStart' | 'toEnd' | 'stopped';

const clockText = (seconds: number) => formatDuration(Math.max(0, seconds), 'hh:mm:ss');

/**
 * The class's own time: in class the server's, from 00:00:00 on. It follows the computer's clock, so that
 * sleep and a busy page lose nothing.
 */
export function useClassClock() {
  const { services } = useClassroom();
  const { courseManage, user } = services;
  const root = useRootStore();
  const waiting = ref<Waiting>('stopped');
  const rangeTime = ref(Math.max(0, courseManage.getRangeTime()));
  let start = { seconds: 0, at: 0 };

  const report = (api_msg: string, fields: object = {}) =>
    bigClassKpiReport(
      {
        api_msg,
        end_time: `距离结束时间${root.getEndTime}`,
        before_time: `距离开课时间${root.getBeforeTime}`,
        tempEndTime: waiting.value === 'toEnd' ? 0 : 1,
        ...fields,
      },
      { kpi_key: 'timerWorker' },
    );
  const reportStart = () => report('startTimerWorker开启计时器-2', { lesson_state: root.lessonState });

  function wait(next: Exclude<Waiting, 'stopped'>, seconds: number): void {
    waiting.value = next;
    start = { seconds, at: steadyNow() };
    rangeTime.value = seconds;
    reportStart();
    report('未开课状态 开启计时器-3', { duration: seconds });
  }

  /** Begins with what the lesson's plan asks for; a running class keeps its time. */
  function restart(): void {
    if (root.inClass) reportStart();
    else if (root.afterClass) waiting.value = 'stopped';
    else if (root.getBeforeTime > 0) wait('toStart', root.getBeforeTime);
    else if (root.getEndTime > 0) wait('toEnd', root.getEndTime);
    else waiting.value = 'stopped';
  }

  function tick(): void {
    if (root.inClass) rangeTime.value = Math.max(0, courseManage.getRangeTime());
    if (root.inClass || root.afterClass || waiting.value === 'stopped') return;
    const seconds = start.seconds - Math.floor((steadyNow() - start.at) / 1000);
    rangeTime.value = seconds;
    if (waiting.value === 'toStart' && isWithinHalfHour(seconds) && root.beforeClass) {
      courseManage.updateBeforeClassLessonState(seconds);
    }
    if (seconds <= 0) endWaiting(seconds);
  }
  // A begin shows at once, and so does one that was taken back: the time until the start has gone on.
  watch(
    () => root.inClass,
    (inClass) => {
      if (inClass) reportStart();
      tick();
    },
    { flush: 'sync' },
  );

  function endWaiting(second: number): void {
    report('计时器回调为0-0', { second });
    root.commit('setBeforeTime', 0);
    if (waiting.value === 'toEnd') {
      report('定时器结束----1');
      root.commit('setEndTime', -1);
      waiting.value = 'stopped';
      return;
    }
    // The computer may have slept past the start.
    if (root.getEndTime > 0) wait('toEnd', root.getEndTime + second);
    else {
      waiting.value = 'stopped';
      report('定时器结束----2');
    }
  }

  // A hidden window's own timers are slowed down; this one only says that a second has passed.
  const seconds = createCountdown(tick);
  const isWaiting = computed(() => root.beforeClass || root.interactiveStage);
  onMounted(() => {
    if (isWaiting.value) report('开课前||互动时间开启计时器-1');
    restart();
    seconds.send({ status: CountdownStatus.start, isPositive: true });
  });
  onScopeDispose(() => seconds.send({ status: CountdownStatus.clear }));
  onScopeDispose(courseManage.on('schedule-changed', restart));

  return {
    /** Seconds. */
    rangeTime,
    timeText: computed(() => clockText(rangeTime.value)),
    /** Time until the class can be begun, half an hour before its planned start. */
    beforeClassTimeText: computed(() => clockText(rangeTime.value - HALF_HOUR_SECONDS)),
    isOverTime: computed(() => root.inClass && courseManage.getOverTime() < rangeTime.value),
    showLateStatus: computed(() => isWaiting.value && waiting.value === 'toEnd' && user.isStaff()),
    hoverTipsShow: computed(() => waiting.value === 'toStart' && rangeTime.value < DAY_SECONDS),
  };
}
