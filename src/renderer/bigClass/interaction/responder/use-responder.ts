import { useIntervalFn } from '@vueuse/core';
import { steadyNow } from '@common/steady-time';
import { computed, ref, watch } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  RESPONDER_SECONDS,
  ToolKindConstants as Tools,
  type ClassMessages,
} from '@classroom/constants';
import { useOperateAuthModule, useToolsModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { carryOut, failureText, leaveTrace } from '@foundation/http';
import { toast } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { keepStored } from '../../keep-stored';
import { tellSilence } from '../../tell-silence';
import { useClassroom } from '../../page';
import { tellRoom } from '../../services/messages/tell-room';
import { useToolClose } from '../../tool-window/tool-closing';
import { interactionText } from '../texts';
import { usePodiumButton } from '../use-podium-button';
import { useSteadyNow } from '../use-steady-now';

const CLOSED = 0;
const OPEN = 1;
const IN_USE = 2;
const RESULT_RETRY_MS = 3000;

/** Seconds since the race began; a restored race has fewer left. */
function useRaceTime() {
  const responder = computed(() => useToolsModule().getResponder);
  const now = useSteadyNow(100);
  const startedAt = ref(0);
  watch(
    () => responder.value.isStart && !responder.value.isEnd,
    (isRunning) => (startedAt.value = isRunning ? steadyNow() : 0),
    // Where the end of a race was missed, the next one resets and starts it in the same tick.
    { immediate: true, flush: 'sync' },
  );
  const seconds = computed(() => {
    if (!startedAt.value) return 0;
    const { leftTime } = responder.value;
    const before = leftTime ? RESPONDER_SECONDS - leftTime : 0;
    return before + Math.max(0, now.value - startedAt.value) / 1000;
  });
  return { responder, seconds };
}

/** The teaching side: starts the race, shows who was first, begins again. */
export function useTeacherResponder() {
  const { services } = useClassroom();
  const { courseManage, ToolService, user } = services;
  const { checkToolAuth, sendCloseToolMessage } = useToolClose();
  const changePodium = usePodiumButton(() => void toast.info(interactionText('winnerHasLeft')));
  const tools = useToolsModule();
  const { responder, seconds } = useRaceTime();
  const isBusy = ref(false);
  const canResponseCount = computed(() => useOperateAuthModule().getAllStudentOnLineIdList.length);
  const step = computed(() =>
    responder.value.isEnd ? 'end' : responder.value.isStart ? 'running' : 'before',
  );

  const beginPress = latestOnly();
  let isLatestPress = () => true;
  /** One press at a time; what the server refuses is told, and can be tried again. */
  async function once(action: () => Promise<void>): Promise<void> {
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
  const store = (state: 0 | 1 | 2, token?: string) =>
    ToolService.updateToolState(
      Tools.RESPONDER,
      state,
      key(),
      canResponseCount.value,
      RESPONDER_SECONDS,
      token,
    );

  /**
   * The server has begun a race that the room was never told of; only whoever has come back since knows of it. Once
   * this client has learned of it from the server, too, it stays.
   */
  async function takeBack(): Promise<void> {
    const isLatest = isLatestPress;
    const isWanted = () => isLatest() && responder.value.isOpen && step.value === 'before';
    if (!(await keepStored(() => store(OPEN), { isWanted }))) return;
    const data = { action: 'restart', key: key() } as const;
    void tellRoom(services, { type: Kinds.SHOW_RESPONDER_MSG, data }, isWanted);
  }

  /** Nobody else has heard of it yet, so without an answer it can be said again. */
  async function setState(state: 0 | 1 | 2, token?: string): Promise<void> {
    let hasStarted = false;
    const onSilence = (failure: unknown) => {
      hasStarted = state === IN_USE;
      tellSilence(failure);
    };
    try {
      const send = () => store(state, token);
      await carryOut(send, send, onSilence);
    } catch (refusal) {
      // The first try may have reached the server.
      if (hasStarted) void takeBack();
      throw refusal;
    }
  }
  const key = () => tools.getToolUniquekey(Tools.RESPONDER) ?? '';
  const tell = courseManage.sendLessonParamsByIm.bind(courseManage);
  const ownId = () => user.getUserInfo('user_id').user_id ?? '';
  /** Students can't close their windows themselves: an order that reached nobody has to be given again. */
  async function tellOrFail(data: ClassMessages[typeof Kinds.SHOW_RESPONDER_MSG]): Promise<void> {
    const isTold = await tell({ type: Kinds.SHOW_RESPONDER_MSG, data });
    if (!isTold) throw new Error(interactionText('notTold'));
  }

  const startResponder = () =>
    once(async () => {
      await setState(IN_USE);
      const data = { action: 'start', key: key(), userId: ownId() } as const;
      if (!(await tell({ type: Kinds.SHOW_RESPONDER_MSG, data }))) {
        await takeBack();
        throw new Error(interactionText('notTold'));
      }
      tools.commit('setToolUsedKey', { key: Tools.RESPONDER, value: ownId() });
      tools.commit('updateResponder', { isStart: true, responsedCount: 0 });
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
      await setState(CLOSED, token);
      await tellOrFail({ action: 'close', token });
      tools.initResponder();
      sendCloseToolMessage(Tools.RESPONDER);
    });

  let isFetching = false;
  async function endResponder(): Promise<void> {
    if (isFetching || step.value !== 'running') return;
    isFetching = true;
    const race = key();
    // Somebody may close it meanwhile, or begin anew, perhaps under the same key.
    const isCurrent = () => isOver.value && key() === race;
    try {
      const { lesson_user_id: userId, username: userName } = await ToolService.getResponderResult();
      if (!isCurrent()) return;
      const data = { action: 'end', userId, userName } as const;
      const isTold = await tell({ type: Kinds.SHOW_RESPONDER_MSG, data });
      if (isTold && isCurrent()) {
        tools.commit('updateResponder', { isEnd: true, resultUserId: userId, resultUserName: userName });
      }
    } catch (error) {
      leaveTrace(error); // Nobody knows for whom the race is over: asked again by the next look.
    } finally {
      isFetching = false;
    }
  }
  const isOver = computed(() => {
    const { responsedCount } = responder.value;
    const haveAll = canResponseCount.value > 0 && responsedCount >= canResponseCount.value;
    return step.value === 'running' && (haveAll || seconds.value >= RESPONDER_SECONDS);
  });
  watch(isOver, (over) => over && void endResponder());
  useIntervalFn(() => isOver.value && void endResponder(), RESULT_RETRY_MS);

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
  watch(
    () => responder.value.isStart,
    () => (hasAnswered.value = false),
    { flush: 'sync' },
  );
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
