import { computed, onScopeDispose, ref, watch } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  ToolKindConstants as Tools,
  type ClassMessages,
} from '@classroom/constants';
import { TimerActions, type LessonTimer } from '@classroom/lesson';
import { useRootStore, useToolsModule } from '@classroom/store';
import { keepStored } from '../../keep-stored';
import { useClassroom } from '../../page';
import { repeatToRoom } from '../../services/messages/tell-room';
import { useEntryQuestion } from '../../use-entry-question';
import { useToolClose } from '../../tool-window/tool-closing';
import { beginTool } from '../same-moment';
import { turn } from './digits';
import { useCountdownClock } from './use-countdown-clock';

type CountdownMessage = ClassMessages[typeof Kinds.COUNTDOWN_MSG];
export type CountdownAction = CountdownMessage['actionType'];

const SERVER_ACTIONS: Record<CountdownAction, (typeof TimerActions)[keyof typeof TimerActions]> = {
  start: TimerActions.START,
  pause: TimerActions.PAUSE,
  resume: TimerActions.RESUME,
  reset: TimerActions.RESET,
  restart: TimerActions.RESET,
  stop: TimerActions.STOP,
};

/** When two timers began at once: by then the server has the one that gave way, and is overwritten. */
const STORE_AGAIN_MS = 2000;

/**
 * A timer for the whole class. Each client counts by itself; messages and the server bring all in step. `entries`:
 * how often this client has entered the room.
 */
export function useCountdown(entries = () => 1) {
  const { services } = useClassroom();
  const { courseManage, quorvoMsg, quorvoTim, user } = services;
  const { checkToolAuth, sendCloseToolMessage } = useToolClose();
  const tools = useToolsModule();
  const root = useRootStore();
  const isStaff = user.isStaff();

  const clock = useCountdownClock();
  const { state, countdown, initCount } = clock;
  /** The class has seen this timer: closing it concerns everybody. */
  let isKnown = false;
  const isBusy = ref(false);
  const isRunning = () => state.value === 'PLAYING' || state.value === 'PAUSED';
  let timerId: number | string = 0;
  let reports = Promise.resolve();
  /** Everybody's so far: only the latest is worth storing. */
  let orders = 0;

  function close(): void {
    clock.clear();
    isKnown = false;
    tools.commit('setCountdownShow', false);
  }

  /** What an action does at every client, with the seconds of its sender. */
  function apply(action: CountdownAction, seconds: number, opener: string): void {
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
    // Who comes in between start and pause hears the pause alone.
    isKnown = true;
    tools.commit('setCountdownShow', true);
    if (action === 'pause') clock.pause();
    else clock.run();
  }

  async function handleTimerAction(actionType: CountdownAction): Promise<void> {
    if (isBusy.value || (state.value === 'INIT' && countdown.value === 0 && actionType !== 'stop')) return;
    // Another teacher may be setting his own meanwhile.
    if (actionType === 'stop' && !isKnown) {
      close();
      return;
    }
    isBusy.value = true;
    try {
      const token = await checkToolAuth(Tools.COUNTDOWN);
      if (token) await send(actionType, token);
    } finally {
      isBusy.value = false;
    }
  }

  async function send(actionType: CountdownAction, token: string): Promise<void> {
    const isBack = actionType === 'reset' || actionType === 'restart';
    const second = isBack ? initCount.value : countdown.value;
    const { user_id: own = '' } = user.getUserInfo('user_id');
    if (actionType === 'pause') clock.hold();
    const data = { second, actionType, token, user: own };
    if (!(await courseManage.sendLessonParamsByIm({ type: Kinds.COUNTDOWN_MSG, data }))) {
      if (actionType === 'pause' && state.value === 'PLAYING') clock.goOn();
      return;
    }
    if (actionType === 'start') {
      beginTool(Tools.COUNTDOWN, own, isRunning(), {
        apply() {
          apply(actionType, second, own);
          keep(actionType, second, token);
        },
        store: () =>
          setTimeout(() => isRunning() && keep(actionType, countdown.value, token), STORE_AGAIN_MS),
      });
      return;
    }
    const wasKnown = isKnown;
    apply(actionType, second, own);
    if (actionType === 'stop') {
      if (!wasKnown) return;
      sendCloseToolMessage(Tools.COUNTDOWN);
    }
    keep(actionType, actionType === 'stop' ? 0 : second, token);
  }

  /** The class counts on without the server; whoever enters later is to see the same time. */
  function keep(actionType: CountdownAction, second: number, token: string): void {
    const order = ++orders;
    const toldAt = Date.now();
    const isCounting = actionType === 'start' || actionType === 'resume';
    const passed = () => (isCounting ? Math.floor((Date.now() - toldAt) / 1000) : 0);
    const left = () => Math.max(0, second - passed());
    const store = () => report(actionType, left(), token);
    const isWanted = () => order === orders;
    const repeat = () => {
      // Another "start" would change the time that a reset goes back to.
      const repeated: CountdownAction = actionType === 'start' ? 'resume' : actionType;
      const data = { second: left(), actionType: repeated, user: user.getUserInfo('user_id').user_id ?? '' };
      void repeatToRoom(services, { type: Kinds.COUNTDOWN_MSG, data });
    };
    reports = reports.then(async () => void (await keepStored(store, { isWanted, repeat })));
  }

  async function report(actionType: CountdownAction, second: number, token: string): Promise<void> {
    // Another teacher may have started it.
    const timer = actionType === 'start' ? [] : await courseManage.getTimer().catch(() => []);
    if ('timer_id' in timer) timerId = timer.timer_id;
    const answer = await courseManage.operateTimer(timerId, SERVER_ACTIONS[actionType], second, token);
    timerId = answer?.timer_id ?? timerId;
  }

  function restore(timer: LessonTimer | [], isReturn: boolean): void {
    if (state.value !== 'INIT' && !isReturn) return;
    if ('timer_id' in timer) timerId = timer.timer_id;
    // A timer that was reset isn't running, but teachers still show it until one of them closes it.
    if (!('timer_id' in timer) || (timer.state === 0 && !(isStaff && timer.remainder > 0))) {
      if (isKnown) close();
      return;
    }
    initCount.value = timer.init_time || initCount.value;
    countdown.value = Math.max(0, timer.remainder);
    tools.commit('setCountdownShow', true);
    isKnown = true;
    if (timer.remainder < 0) clock.stop();
    else if (timer.state === 1) clock.run();
    else if (timer.state === 2) clock.pause();
    else clock.setBack();
  }
  const getTimer = () => courseManage.getTimer();
  const askForTimer = useEntryQuestion({ ask: getTimer, show: restore, changedBy: [Kinds.COUNTDOWN_MSG] });
  void askForTimer();
  watch(entries, () => void askForTimer(true));

  /** A start that a short break has held back would count for too long. */
  async function correct(): Promise<void> {
    const timer = await courseManage.getTimer().catch(() => []);
    if ('timer_id' in timer && timer.state === 1) clock.endWithin(timer.remainder);
  }
  onScopeDispose(quorvoTim.on('connection', (isConnected) => isConnected && void correct()));

  // A timer that ran out or was reset before the class began is hidden from students.
  watch(
    () => root.inClass,
    (inClass) => {
      if (inClass && !isStaff && !isRunning()) tools.commit('setCountdownShow', false);
    },
  );

  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.COUNTDOWN_MSG}`, ({ data, userId }) => {
      orders += 1;
      const follow = () => apply(data.actionType, data.second, userId);
      if (data.actionType !== 'start') follow();
      else beginTool(Tools.COUNTDOWN, userId, isRunning(), { apply: follow });
    }),
  );

  return {
    state,
    countdown,
    isBusy,
    isStaff,
    isPanelShown: computed(() => isStaff && tools.getShowCountdown),
    isLabelShown: computed(() => !isStaff && root.inClass && tools.getShowCountdown),
    setCountdown(position: number, step: 1 | -1): void {
      if (state.value !== 'INIT') return;
      countdown.value = turn(countdown.value, position, step);
      initCount.value = countdown.value;
    },
    handleTimerAction,
  };
}
