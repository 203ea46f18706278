import {
  TimerStates,
  ToolKindConstants as Tools,
  type ClassMessages,
  type ImCustomMsgKinds,
} from '@classroom/constants';
import type { LessonTimer } from '@classroom/lesson';
import { useToolsModule } from '@classroom/store';
import { useCountdownClock } from './use-countdown-clock';

const { STOPPED, RUNNING, PAUSED } = TimerStates;

export type CountdownAction = ClassMessages[typeof ImCustomMsgKinds.COUNTDOWN_MSG]['actionType'];

/** The timer as this client shows it, by what members order and what the server tells. */
export function useShownTimer(isStaff: boolean) {
  const tools = useToolsModule();
  const clock = useCountdownClock();
  const { state, countdown, initCount } = clock;
  /** The class has seen this timer: closing it concerns everybody. */
  let isKnown = false;

  function close(): void {
    clock.clear();
    isKnown = false;
    tools.commit('setCountdownShow', false);
  }

  return {
    ...clock,
    isKnown: () => isKnown,
    isRunning: () => state.value === 'PLAYING' || state.value === 'PAUSED',
    close,

    /** Carries out an action of the timer, with the seconds of its sender; every client does so. */
    apply(action: CountdownAction, seconds: number, opener: string): void {
      const left = Math.max(0, Math.floor(seconds) || 0);
      if (action === 'stop') {
        close();
        return;
      }
      countdown.value = left;
      if (action === 'reset' || action === 'restart') {
        initCount.value = left;
        clock.setBack();
        return;
      }
      if (action === 'start') {
        initCount.value = left;
        tools.commit('setToolUsedKey', { key: Tools.COUNTDOWN, value: opener });
      }
      // A member who enters between start and pause hears the pause alone.
      isKnown = true;
      tools.commit('setCountdownShow', true);
      if (action === 'pause') clock.pause();
      else clock.run();
    },

    /** The server's timer. A teacher may be setting one here already: only after a break it gives way. */
    restore(timer: LessonTimer | [], isReturn: boolean): void {
      if (state.value !== 'INIT' && !isReturn) return;
      // A timer that was reset isn't running, but teachers still show it until one of them closes it.
      if (!('timer_id' in timer) || (timer.state === STOPPED && !(isStaff && timer.remainder > 0))) {
        if (isKnown) close();
        return;
      }
      initCount.value = timer.init_time || initCount.value;
      countdown.value = Math.max(0, timer.remainder);
      tools.commit('setCountdownShow', true);
      isKnown = true;
      if (timer.remainder < 0) clock.stop();
      else if (timer.state === RUNNING) clock.run();
      else if (timer.state === PAUSED) clock.pause();
      else clock.setBack();
    },
  };
}
