import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds, TimerActions, TimerStates, type TimerAction } from '@classroom/constants';
import type { LessonTimer } from '@classroom/lesson';
import { StoredInTurn } from '../../keep-stored';
import { useClassroom } from '../../page';
import { repeatToRoom, sayUntilHeard } from '../../services/messages/tell-room';
import type { CountdownAction } from './use-shown-timer';

const { STOPPED, RUNNING, PAUSED } = TimerStates;
const SERVER_ACTIONS: Record<CountdownAction, TimerAction> = {
  start: TimerActions.START,
  pause: TimerActions.PAUSE,
  resume: TimerActions.RESUME,
  reset: TimerActions.RESET,
  restart: TimerActions.RESET,
  stop: TimerActions.STOP,
};

/** Whether the server's timer is as this action has left it. */
function isLeftBy(actionType: CountdownAction, timer: LessonTimer | []): boolean {
  const { state, remainder } = 'timer_id' in timer ? timer : { state: STOPPED, remainder: 0 };
  if (actionType === 'start' || actionType === 'resume') return state === RUNNING;
  if (actionType === 'pause') return state === PAUSED;
  return state === STOPPED && remainder > 0 === (actionType !== 'stop');
}

/** The class counts on without the server; this brings the timer there, so that whoever enters later sees its time. */
export function useStoredTimer() {
  const { services } = useClassroom();
  const { courseManage, user } = services;
  const orders = new StoredInTurn();
  let timerId: number | string = 0;
  let latestToken = '';

  function follow(timer: LessonTimer | []): void {
    if ('timer_id' in timer) timerId = timer.timer_id;
  }

  async function report(actionType: CountdownAction, second: number, token: string): Promise<void> {
    // Another teacher may have started it.
    if (actionType !== 'start') follow(await courseManage.getTimer().catch(() => []));
    const answer = await courseManage.operateTimer(timerId, SERVER_ACTIONS[actionType], second, token);
    timerId = answer?.timer_id ?? timerId;
  }

  function keep(actionType: CountdownAction, second: number, token: string): void {
    latestToken = token;
    let known = { second, at: steadyNow() };
    const isCounting = actionType === 'start' || actionType === 'resume';
    const passed = () => (isCounting ? Math.floor((steadyNow() - known.at) / 1000) : 0);
    const left = () => Math.max(0, known.second - passed());
    const isHeld = async () => {
      const timer = await courseManage.getTimer();
      // A colleague may have paused it for a while.
      if ('timer_id' in timer) known = { second: timer.remainder, at: steadyNow() };
      return isLeftBy(actionType, timer);
    };
    const say = () => {
      // Another "start" would change the time that a reset goes back to.
      const repeated: CountdownAction = actionType === 'start' ? 'resume' : actionType;
      const data = { second: left(), actionType: repeated, user: user.getUserInfo('user_id').user_id ?? '' };
      return repeatToRoom(services, { type: Kinds.COUNTDOWN_MSG, data });
    };
    orders.keep(
      () => report(actionType, left(), token),
      (isWanted) => sayUntilHeard(services, Kinds.COUNTDOWN_MSG, say, { isWanted, isHeld }),
    );
  }

  return {
    keep,
    /** Another member's client stores his order, but an own one that is under way could arrive after it. */
    keepOthers(actionType: CountdownAction, second: number): void {
      if (orders.isUnderWay) keep(actionType, second, latestToken);
    },
    /** The server tells which timer it has. */
    follow,
  };
}
