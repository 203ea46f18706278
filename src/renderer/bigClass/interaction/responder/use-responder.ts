/*
 * Runs both sides of a race for the first answer. A teacher's press goes through `once`: the
 * server stores the new state, the room is told, and the shared tools store changes last, so a
 * failed step leaves this window as it was. Students read the same store, and their step follows
 * from the seconds that `useRaceTime` counts. Keys are compared again after requests, since a
 * colleague may have begun another race while they were under way.
 */
import { computed, ref, watch } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  RESPONDER_SECONDS,
  ToolKindConstants as Tools,
  type ClassMessages,
} from '@classroom/constants';
import { useToolsModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { useClassroom } from '../../page';
import { useToolClose } from '../../tool-window/tool-closing';
import { interactionText } from '../texts';
import { usePodiumButton } from '../use-podium-button';
import { useRaceTime, useTeacherRace } from './use-race';
import { useRaceEnd } from './use-race-end';
import { CLOSED, IN_USE, OPEN, useStoredRace } from './use-stored-race';

/** The teaching side: starts the race, shows who was first, begins again. */
export function useTeacherResponder() {
  const { services } = useClassroom();
  const { courseManage, user } = services;
  const { checkToolAuth, sendCloseToolMessage } = useToolClose();
  const changePodium = usePodiumButton(() => void toast.info(interactionText('winnerHasLeft')));
  const tools = useToolsModule();
  const race = useTeacherRace();
  const { responder, seconds, step, canResponseCount, key } = race;
  useRaceEnd(race);
  const isBusy = ref(false);

  const beginPress = latestOnly();
  // Replaced at each press, so `useStoredRace` gets a function that reads it anew. `takeBack`
  // fetches the check once when it begins, and its repeats stop as soon as a newer press has
  // started.
  let isLatestPress = () => true;
  /** One press at a time; what the server refuses is told, and can be tried again. */
  async function once(action: () => Promise<void>): Promise<void> {
    // Comes before `beginPress`: a press that is dropped must not make the running one look
    // outdated.
    if (isBusy.value) return;
    isBusy.value = true;
    isLatestPress = beginPress();
    try {
      await action();
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      isBusy.value = false;
    }
  }
  const { setState, takeBack } = useStoredRace(race, () => isLatestPress);

  // Bound, because it is called below as a plain function and would lose its `this`.
  const tell = courseManage.sendLessonParamsByIm.bind(courseManage);
  const ownId = () => user.getUserInfo('user_id').user_id ?? '';
  /** Students can't close their windows themselves: an order that reached nobody has to be given again. */
  async function tellOrFail(data: ClassMessages[typeof Kinds.SHOW_RESPONDER_MSG]): Promise<void> {
    const isTold = await tell({ type: Kinds.SHOW_RESPONDER_MSG, data });
    if (!isTold) throw new Error(interactionText('notTold'));
  }

  const startResponder = () =>
    once(async () => {
      // The server comes first: a refusal here ends the press before the room has heard of a race.
      await setState(IN_USE);
      const data = { action: 'start', key: key(), userId: ownId() } as const;
      if (!(await tell({ type: Kinds.SHOW_RESPONDER_MSG, data }))) {
        // The server holds a race by now that the room doesn't know of. It is put back to open
        // before the error is shown, and the buttons stay busy until then.
        await takeBack();
        throw new Error(interactionText('notTold'));
      }
      tools.commit('setToolUsedKey', { key: Tools.RESPONDER, value: ownId() });
      // As at everybody else: a colleague, or what the server held before, may have closed the window meanwhile.
      tools.initResponder({ restart: true });
      // Has to follow the reset. Both happen in one tick, and the synchronous watcher in
      // `useRaceTime` takes its new start time from this change.
      tools.commit('updateResponder', { isStart: true });
    });

  const restart = () =>
    once(async () => {
      await setState(OPEN);
      // A colleague was faster; his race may run already.
      if (step.value !== 'end') return;
      await tellOrFail({ action: 'restart', key: key() });
      tools.initResponder({ restart: true });
    });

  const close = () =>
    once(async () => {
      const token = await checkToolAuth(Tools.RESPONDER);
      if (!token) return;
      // Taken before the requests: the message must name the race that was closed, and the
      // comparison below needs the old key.
      const race = key();
      await setState(CLOSED, token);
      await tellOrFail({ action: 'close', key: race, token });
      // A colleague's may run already.
      if (key() !== race) return;
      tools.initResponder();
      sendCloseToolMessage(Tools.RESPONDER);
    });

  // Looked up among the present members, so it follows the list when the winner leaves or comes
  // back.
  const winner = computed(() => findMember(useUsersModule().users, responder.value.resultUserId));

  return {
    responder,
    seconds,
    step,
    isBusy,
    canResponseCount,
    winner,
    startResponder,
    restart,
    close,
    changePodium: () => changePodium(winner.value),
  };
}

const READY_SECONDS = 3;

/** Students: three seconds to get ready, seven to be first. */
export function useStudentResponder() {
  const { services } = useClassroom();
  const { responder, seconds } = useRaceTime();
  const hasAnswered = ref(false);
  const isBusy = ref(false);
  // Synchronous, because a reset and a new start in the same tick leave `isStart` at true in the
  // end. A watcher that runs later would see no change, and the last answer would keep the student
  // waiting in the new race.
  watch(
    () => responder.value.isStart,
    () => (hasAnswered.value = false),
    { flush: 'sync' },
  );
  // The order matters: an ended race wins over everything, and an answer wins over the clock. At
  // 2.9 seconds the step is 'ready', from 3 on it is 'running'. Before the start `seconds` is 0,
  // which gives 'ready' too.
  const step = computed(() => {
    if (responder.value.isEnd) return 'end';
    if (hasAnswered.value || responder.value.isUsing || seconds.value >= RESPONDER_SECONDS) return 'wait';
    return seconds.value < READY_SECONDS ? 'ready' : 'running';
  });

  async function responderByStudent(): Promise<void> {
    if (isBusy.value || step.value !== 'running') return;
    isBusy.value = true;
    try {
      const { is_success: isFirst } = await services.ToolService.clickToResponse();
      // Set once the server has answered, whatever it said. A request that fails skips this line,
      // so the student can press again while the race is running.
      hasAnswered.value = true;
      // Neither first nor later: the server has not counted it.
      if (!['0', '1'].includes(String(isFirst))) return;
      const { user_id: userId = '' } = services.user.getUserInfo('user_id');
      const data = { action: 'answer', userId } as const;
      services.quorvoMsg.sentCustomMsg({ type: Kinds.STUDENT_RESPONDER_MSG, data });
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      isBusy.value = false;
    }
  }

  // `readyCount` is meant for the 'ready' step: at 1.2 seconds it is 3 - 1 = 2, and from 3 seconds
  // on it is 0 or less. `runningPart` is held between 0 and 1, so it stays at 0 during the ready
  // time.
  return {
    responder,
    step,
    readyCount: computed(() => READY_SECONDS - Math.floor(seconds.value)),
    runningPart: computed(() =>
      Math.min(1, Math.max(0, (seconds.value - READY_SECONDS) / (RESPONDER_SECONDS - READY_SECONDS))),
    ),
    responderByStudent,
  };
}
