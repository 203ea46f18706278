import { computed, onMounted, onScopeDispose, ref } from 'vue';
import { useRootStore } from '@classroom/store';
import { bigClassKpiReport } from '@foundation/reports';
import { CountdownStatus, createCountdown } from '@foundation/ui';
import { formatDuration, HALF_HOUR_SECONDS, isWithinHalfHour } from '@foundation/utilities/time';
import { useClassroom } from '../../page';

const DAY_SECONDS = 86_400;

/** Before class it counts to the planned start, then to the planned end; in class it counts up. */
type Phase = 'toStart' | 'toEnd' | 'inClass' | 'stopped';

const clockText = (seconds: number) => formatDuration(Math.max(0, seconds), 'hh:mm:ss');

/** The class's own time. It follows the computer's clock, so that sleep and a busy page lose nothing. */
export function useClassClock() {
  const { services } = useClassroom();
  const { courseManage, user } = services;
  const root = useRootStore();
  const phase = ref<Phase>('stopped');
  const rangeTime = ref(Math.max(0, courseManage.getRangeTime()));
  let start = { seconds: 0, at: 0 };

  const report = (api_msg: string, fields: object = {}) =>
    bigClassKpiReport(
      {
        api_msg,
        end_time: `距离结束时间${root.getEndTime}`,
        before_time: `距离开课时间${root.getBeforeTime}`,
        tempEndTime: phase.value === 'toEnd' ? 0 : 1,
        ...fields,
      },
      { kpi_key: 'timerWorker' },
    );

  function run(next: Phase, seconds: number): void {
    phase.value = next;
    start = { seconds, at: Date.now() };
    rangeTime.value = seconds;
    report('startTimerWorker开启计时器-2', { lesson_state: root.lessonState });
    if (next !== 'inClass') report('未开课状态 开启计时器-3', { duration: seconds });
  }

  /** Begins with what the lesson's state asks for. */
  function restart(): void {
    if (root.afterClass) phase.value = 'stopped';
    // The seconds since the real start: an edit of the lesson in class doesn't set them back.
    else if (root.inClass) run('inClass', secondsInClass());
    else if (root.getBeforeTime > 0) run('toStart', root.getBeforeTime);
    else if (root.getEndTime > 0) run('toEnd', root.getEndTime);
    else phase.value = 'stopped';
  }

  const secondsInClass = () =>
    phase.value === 'inClass' ? elapsed() : Math.max(0, courseManage.getRangeTime());

  function elapsed(): number {
    const passed = Math.floor((Date.now() - start.at) / 1000);
    return phase.value === 'inClass' ? start.seconds + passed : start.seconds - passed;
  }

  function tick(): void {
    if (root.inClass && phase.value !== 'inClass') restart();
    if (phase.value === 'stopped') return;
    const seconds = elapsed();
    rangeTime.value = seconds;
    if (phase.value === 'inClass') return;
    if (phase.value === 'toStart' && isWithinHalfHour(seconds) && root.beforeClass) {
      courseManage.updateBeforeClassLessonState(seconds);
    }
    if (seconds <= 0) endPhase(seconds);
  }

  function endPhase(second: number): void {
    report('计时器回调为0-0', { second });
    root.commit('setBeforeTime', 0);
    if (phase.value === 'toEnd') {
      report('定时器结束----1');
      root.commit('setEndTime', -1);
      phase.value = 'stopped';
      return;
    }
    // The computer may have slept past the start.
    if (root.getEndTime > 0) run('toEnd', root.getEndTime + second);
    else {
      phase.value = 'stopped';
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
    /** Until the class can be begun: half an hour before its planned start. */
    beforeClassTimeText: computed(() => clockText(rangeTime.value - HALF_HOUR_SECONDS)),
    isOverTime: computed(() => phase.value === 'inClass' && courseManage.getOverTime() < rangeTime.value),
    showLateStatus: computed(() => isWaiting.value && phase.value === 'toEnd' && user.isStaff()),
    hoverTipsShow: computed(() => phase.value === 'toStart' && rangeTime.value < DAY_SECONDS),
    /** The class has begun at this moment. */
    beginClass: () => run('inClass', 0),
  };
}

export type ClassClock = ReturnType<typeof useClassClock>;
