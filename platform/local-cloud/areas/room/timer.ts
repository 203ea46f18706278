/*
 * Keeps one countdown per room and changes it on staff commands. Nothing ticks: the timer stores
 * the seconds left at a moment, and the current value is computed from the clock when somebody
 * asks. Each accepted command therefore rewrites the state and that moment together.
 */
import { TimerActions, TimerStates } from '@common/class-tools';
import type { CloudServices, Routes } from '../../contract';
import { SECOND } from '../../world/clock';
import type { LessonTimer } from '../../world/room-model';
import { badFields } from '../support/refusals';
import type { Access } from './access';

const { START, PAUSE, RESUME, RESET, STOP } = TimerActions;

/** Countdown of a class: it runs here, so that members who enter see the same seconds. */
export function timerRoutes({ world }: CloudServices, access: Access): Routes {
  // While running, remainder is the value at since: 300 with 12.4 seconds gone gives 288. In other
  // states it is already the answer.
  const secondsLeft = (timer: LessonTimer) =>
    timer.state === TimerStates.RUNNING
      ? timer.remainder - Math.floor((world.now() - timer.since) / SECOND)
      : timer.remainder;

  return {
    'course/qv.big_class.lesson_timer.get_timer': (request) => {
      const { timer } = access.caller(request).room;
      // No timer has been operated in this room yet.
      if (!timer) return [];
      const { timer_id, state, init_time } = timer;
      return { timer_id, remainder: secondsLeft(timer), state, init_time };
    },

    'course/qv.big_class.lesson_timer.operate': (request) => {
      const { room } = access.staff(request);
      const action = request.number('state', -1);
      const seconds = request.number('remainder');
      const timer = (room.timer ??= {
        timer_id: String(world.nextId()),
        state: TimerStates.STOPPED,
        init_time: seconds,
        remainder: seconds,
        since: world.now(),
      });
      const isNew = action === START || action === RESET;
      if (isNew) Object.assign(timer, { init_time: seconds, remainder: seconds });
      // All clients show the sender's value when paused.
      else if (action === PAUSE) timer.remainder = seconds || secondsLeft(timer);
      else if (action === STOP) timer.remainder = 0;
      else if (action !== RESUME) throw badFields('操作无效', 'There is no such action');
      const isCounting = action === START || action === RESUME;
      timer.state = isCounting
        ? TimerStates.RUNNING
        : action === PAUSE
          ? TimerStates.PAUSED
          : TimerStates.STOPPED;
      // Resuming leaves remainder alone, so a timer paused at 288 counts on from 288 and the pause
      // costs no seconds.
      timer.since = world.now();
      return { timer_id: timer.timer_id };
    },
  };
}
