import { computed, onScopeDispose, ref, watch } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  TimerStates,
  TOOL_MESSAGES,
  ToolKindConstants as Tools,
} from '@classroom/constants';
import { useRootStore, useToolsModule } from '@classroom/store';
import { useClassroom } from '../../page';
import { useEntryQuestion } from '../../use-entry-question';
import { useToolClose } from '../../tool-window/tool-closing';
import { beginTool } from '../begin-tool';
import { turn } from './digits';
import type { CountdownState } from './use-countdown-clock';
import { useShownTimer, type CountdownAction } from './use-shown-timer';
import { useStoredTimer } from './use-stored-timer';

/** When two timers began at once: by then the server has the one that gave way, and is overwritten. */
const STORE_AGAIN_MS = 2000;
const MEANT_FOR: Partial<Record<CountdownAction, CountdownState>> = {
  start: 'INIT',
  pause: 'PLAYING',
  resume: 'PAUSED',
};

/**
 * A timer for the whole class. Each client counts by itself; messages and the server bring all in step. `entries`:
 * how often this client has entered the room.
 */
export function useCountdown(entries = () => 1) {
  const { courseManage, quorvoMsg, quorvoTim, user } = useClassroom().services;
  const { checkToolAuth, sendCloseToolMessage } = useToolClose();
  const tools = useToolsModule();
  const root = useRootStore();
  const isStaff = user.isStaff();

  const shown = useShownTimer(isStaff);
  const stored = useStoredTimer();
  const { state, countdown, initCount, isRunning } = shown;
  const isBusy = ref(false);

  async function handleTimerAction(actionType: CountdownAction): Promise<void> {
    if (isBusy.value || (state.value === 'INIT' && countdown.value === 0 && actionType !== 'stop')) return;
    // Another teacher may be setting his own meanwhile.
    if (actionType === 'stop' && !shown.isKnown()) {
      shown.close();
      return;
    }
    isBusy.value = true;
    try {
      const token = await checkToolAuth(Tools.COUNTDOWN);
      // A colleague may have been faster.
      const isOutdated = MEANT_FOR[actionType] && state.value !== MEANT_FOR[actionType];
      if (token && !isOutdated) await send(actionType, token);
    } finally {
      isBusy.value = false;
    }
  }

  async function send(actionType: CountdownAction, token: string): Promise<void> {
    const isBack = actionType === 'reset' || actionType === 'restart';
    const second = isBack ? initCount.value : countdown.value;
    const { user_id: own = '' } = user.getUserInfo('user_id');
    if (actionType === 'pause') shown.hold();
    const data = { second, actionType, token, user: own };
    if (!(await courseManage.sendLessonParamsByIm({ type: Kinds.COUNTDOWN_MSG, data }))) {
      if (actionType === 'pause' && state.value === 'PLAYING') shown.goOn();
      return;
    }
    if (actionType === 'start') {
      beginTool(Tools.COUNTDOWN, own, isRunning(), {
        apply() {
          shown.apply(actionType, second, own);
          stored.keep(actionType, second, token);
        },
        store: () =>
          setTimeout(() => isRunning() && stored.keep(actionType, countdown.value, token), STORE_AGAIN_MS),
      });
      return;
    }
    const wasKnown = shown.isKnown();
    shown.apply(actionType, second, own);
    if (actionType === 'stop') {
      if (!wasKnown) return;
      sendCloseToolMessage(Tools.COUNTDOWN);
    }
    stored.keep(actionType, actionType === 'stop' ? 0 : second, token);
  }

  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.COUNTDOWN_MSG}`, ({ data, userId }) => {
      const follow = () => {
        shown.apply(data.actionType, data.second, userId);
        // Without a sender it is an own order that was told again.
        if (userId) stored.keepOthers(data.actionType, data.second);
      };
      if (data.actionType !== 'start') follow();
      else beginTool(Tools.COUNTDOWN, userId, isRunning(), { apply: follow });
    }),
  );

  const askForTimer = useEntryQuestion({
    ask: () => courseManage.getTimer(),
    show(timer, isReturn) {
      stored.follow(timer);
      shown.restore(timer, isReturn);
    },
    changedBy: TOOL_MESSAGES[Tools.COUNTDOWN].kinds,
    isContestable: true,
  });
  void askForTimer();
  watch(entries, () => void askForTimer(true));

  /** A start that a short break has held back would count for too long. */
  async function correct(): Promise<void> {
    const timer = await courseManage.getTimer().catch(() => []);
    if ('timer_id' in timer && timer.state === TimerStates.RUNNING) shown.endWithin(timer.remainder);
  }
  onScopeDispose(quorvoTim.on('connection', (isConnected) => isConnected && void correct()));

  // A timer that ran out or was reset before the class began is hidden from students.
  watch(
    () => root.inClass,
    (inClass) => {
      if (inClass && !isStaff && !isRunning()) tools.commit('setCountdownShow', false);
    },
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
