import { refDebounced, watchDebounced, whenever } from '@vueuse/core';
import { computed, reactive, ref, watchEffect } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { t } from '@foundation/language';
import { failureText, leaveTrace, untilAnswered } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import { LeaveReason } from '@platform/av-engine/constants';
import { SETTLED_MS } from '../constants/times';
import { usePublicClass } from '../page';
import { liveCommands } from '../services/api';
import type { LiveServices } from '../services/services-root';
import { isOwn, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../store';
import { homeText } from './texts';

/** The services get this long before their absence is shown. */
const START_MS = 5000;
const RETRY_MS = 10_000;
/** After a restart of the server the messages are back sooner. */
const LASTING_MS = 2000;

type Status = 'init' | 'ready' | 'notReady' | 'reInit';

/** Brings this teacher into the room, and back into it whenever sound, picture or messages are lost. */
export function useRoomEntry() {
  const { services, ipc } = usePublicClass();
  const { quorvoTim, quorvoTrtc, room, run } = services;
  const status = reactive<Record<'trtc' | 'im', Status>>({ trtc: 'init', im: 'init' });
  const isInitTimeOver = ref(false);
  let notOpened: Toast | undefined;
  let patience: ReturnType<typeof setTimeout> | undefined;
  const isRetrying = computed(() => status.trtc === 'reInit' || status.im === 'reInit');
  const serviceNotReadyFlag = computed(
    () => isInitTimeOver.value && (status.trtc !== 'ready' || status.im !== 'ready'),
  );
  /** Without a network nobody can enter again: the page says that it connects. */
  const isToBeEntered = computed(() => serviceNotReadyFlag.value && useStatusBarModule().online);
  const isLasting = refDebounced(isToBeEntered, LASTING_MS);
  const isFailureShown = computed(
    () => isToBeEntered.value && isLasting.value && !useStatusBarModule().singleTick,
  );
  watchEffect(() => {
    useStatusBarModule().serviceNotReady = serviceNotReadyFlag.value;
    useStatusBarModule().isOutside = serviceNotReadyFlag.value && status.trtc !== 'ready';
  });

  endWithScope(
    quorvoTim.on('tim_sdk_not_ready', () => (status.im = 'notReady')),
    quorvoTim.on('txIm-enter-room', () => {
      const isBack = status.im === 'reInit';
      status.im = 'ready';
      if (isBack && status.trtc === 'ready') toast.success(t('l_serviceRetrySuccess'));
      void findBack();
    }),
    quorvoTrtc.on('onConnectionRecovery', () => void findBack()),
    quorvoTrtc.on('enterRoomSuccess', () => {
      publicClassReport({ key: 'trtc_enter_room_success', topic: 'startLive:trtc' });
      void announce();
    }),
    quorvoTrtc.on('enterRoomFail', (content) => {
      publicClassReport({ key: 'trtc_enter_room_failure', topic: 'startLive:trtc', content });
      status.trtc = 'notReady';
    }),
    // Nobody enters again by himself here: two computers of a teacher would throw each other out in turn.
    quorvoTrtc.on('on-exit-room', (reason) => {
      if (reason !== LeaveReason.Left) status.trtc = 'notReady';
    }),
  );

  /** The server lists this teacher among those who are there. */
  async function announce(): Promise<boolean> {
    if (run.isOut) return false;
    try {
      await untilAnswered(
        () => room.enterRoom(),
        () => !run.isOut,
      );
      status.trtc = 'ready';
      await services.stage.refresh();
      return true;
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      status.trtc = 'notReady';
      return false;
    }
  }

  const teachers = useMulTeachersModule();
  const isListed = () => teachers.onlineUsers.some(({ user_id }) => isOwn(user_id));

  /** The server forgets whom it hasn't heard of for long. */
  async function findBack(): Promise<void> {
    if (status.trtc !== 'ready' || run.isOut) return;
    await services.stage.refresh();
    const isBack = isListed() || (await announce());
    if (run.isOut) return;
    if (!isBack) return void toast.error(homeText('notInside'));
    await services.stage.comeBack().catch((error) => toast.error(failureText(error, t('l_failConnect'))));
  }

  // The server may notice a break only when it is over, and then removes a teacher who is back already.
  watchDebounced(
    () => teachers.isReadyOnlineList && !isListed() && !run.isOut,
    (isForgotten) => void (isForgotten && !serviceNotReadyFlag.value && findBack()),
    { debounce: SETTLED_MS },
  );

  async function begin(): Promise<void> {
    await services.enter();
    notOpened?.close();
    services.heat.count('teacher_in_heat');
  }

  /** False: the teacher stays out. */
  async function enter(): Promise<boolean> {
    publicClassReport({ key: 'enter_live_renderer', topic: 'startLive:crash' });
    if (!(await isOnlyClient(services))) return false;
    // The server may take long to describe the room: until then there is no service that could be late.
    whenever(
      () => useRoomModule().roomInfoReady,
      () => setTimeout(() => (isInitTimeOver.value = true), START_MS),
      { once: true },
    );
    try {
      await begin();
    } catch (error) {
      services.quorvoErrorReport.report({ api_url: 'init_options', api_msg: String(error) });
      isInitTimeOver.value = true;
      if (status.im === 'init') status.im = 'notReady';
      if (!useRoomModule().roomInfoReady)
        notOpened = toast.error(failureText(error, homeText('notOpened')), { stay: true });
    }
    return true;
  }

  async function retry(): Promise<void> {
    if (isRetrying.value) return;
    clearTimeout(patience);
    patience = setTimeout(() => {
      for (const name of ['im', 'trtc'] as const) if (status[name] === 'reInit') status[name] = 'notReady';
    }, RETRY_MS);
    const wasOut = { im: status.im !== 'ready', trtc: status.trtc !== 'ready' };
    if (wasOut.im) status.im = 'reInit';
    if (wasOut.trtc) status.trtc = 'reInit';
    try {
      if (!useRoomModule().roomInfoReady) return await begin();
      if (wasOut.trtc) services.quorvoTrtc.enterRoom(services.roomOptions);
      if (wasOut.im) await services.retryInitIm();
    } catch (error) {
      ipc.consoleLog(error, 'warn');
    }
  }

  return { enter, retry, isRetrying, isFailureShown };
}

/** Only one client of a teacher may be in the room. False: this one is not to be it. */
async function isOnlyClient(services: LiveServices): Promise<boolean> {
  const other = await services.findOtherClient();
  if (!other) return true;
  const report = (answer: 'confirm' | 'cancel' | 'retry') =>
    services.sensorsLogService.answerTakeOver(answer, other.isLive);
  let confirmText = t('sure');
  for (let isRetry = false; ; isRetry = true) {
    const question = { title: t('l_comfirm_to_live'), message: t('l_user_inside'), confirmText };
    if (!(await isConfirmed(question))) {
      report('cancel');
      return false;
    }
    if (isRetry) report('retry');
    report('confirm');
    try {
      await liveCommands.tickOtherSelf();
      return true;
    } catch (error) {
      leaveTrace(error);
      toast.error(t('l_retry'));
      confirmText = t('retry');
    }
  }
}
