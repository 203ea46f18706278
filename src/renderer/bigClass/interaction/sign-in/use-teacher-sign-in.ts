import { useIntervalFn } from '@vueuse/core';
import { computed, onScopeDispose, ref, watch } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed, toast, useRecovery } from '@foundation/ui';
import { limitRate } from '@foundation/utilities/rate-limits';
import { useClassroom } from '../../page';
import { useToolClose } from '../../tool-window/tool-closing';
import { useTimeLeft } from './use-time-left';

const IN_USE = 2;
const ENDED = 3;
const COUNT_POLL_MS = 8000;
/** A whole class signs in within seconds. */
const LEAST_COUNT_PAUSE_MS = 1000;
const END_QUESTION = 'end-sign-in';

/** Milliseconds. */
export const DURATIONS = [30_000, 60_000, 120_000, 300_000, 600_000, 1_800_000];

type View = 'launch' | 'duration' | 'running' | 'records' | 'students';

/** The teaching side lets the students sign in, and looks at who did. */
export function useTeacherSignIn() {
  const { services } = useClassroom();
  const { courseManage, quorvoMsg, ToolService, user } = services;
  const { checkToolAuth } = useToolClose();
  const tools = useToolsModule();
  const state = computed(() => tools.getAttendanceState);
  const view = ref<View>('launch');
  const isFolded = ref(false);
  const isBusy = ref(false);
  const duration = ref(0);
  /** Whose list of students is shown. */
  const shownKey = ref('');

  const ownId = () => user.getUserInfo('user_id').user_id ?? '';
  const key = () => tools.getToolUniquekey(Tools.ATTENDANCE) ?? '';
  /** Only who began it may end it early. */
  const isCreator = computed(() => !state.value.createUserId || state.value.createUserId === ownId());

  async function handleStart(): Promise<void> {
    if (duration.value === 0) {
      toast.warning(t('l_selectAttendanceTime'));
      return;
    }
    if (isBusy.value) return;
    isBusy.value = true;
    try {
      await launch(duration.value);
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      isBusy.value = false;
    }
  }

  async function launch(time: number): Promise<void> {
    const token = await checkToolAuth(Tools.ATTENDANCE);
    if (!token) return;
    const seconds = time / 1000;
    const { unique_key: newKey } = await ToolService.addTool(Tools.ATTENDANCE, seconds, token);
    await ToolService.updateToolState(Tools.ATTENDANCE, IN_USE, newKey);
    const data = { action: 'start', key: newKey, userId: ownId(), duration: seconds } as const;
    if (!(await courseManage.sendLessonParamsByIm({ type: Kinds.ATTENDANCE_MSG, data }))) {
      // Nobody heard of it: the server must not wait for students either.
      await ToolService.updateToolState(Tools.ATTENDANCE, ENDED, newKey);
      toast.error(t('l_startAttendanceFail'));
      return;
    }
    tools.commit('setToolUniqueKey', { key: Tools.ATTENDANCE, value: newKey });
    tools.commit('setAttendanceState', {
      // The window may have been closed meanwhile.
      isOpen: true,
      isStart: true,
      isEnd: false,
      signInCount: 0,
      duration: time,
      leftTime: time,
      createUserId: ownId(),
    });
  }

  async function handleEnd(autoEnd: boolean): Promise<void> {
    if (state.value.isEnd || isBusy.value) return;
    if (autoEnd && !isCreator.value) {
      tools.commit('setAttendanceState', { isEnd: true });
      return;
    }
    isBusy.value = true;
    try {
      const token = await checkToolAuth(Tools.ATTENDANCE);
      if (!token) return;
      await ToolService.updateToolState(Tools.ATTENDANCE, ENDED, key());
      const data = { action: 'end', userId: ownId(), token, autoEnd } as const;
      const isTold = await courseManage.sendLessonParamsByIm({ type: Kinds.ATTENDANCE_MSG, data });
      // Once the time is over, everybody's window ends by itself; before, the teacher has to try again.
      if (isTold || autoEnd) tools.commit('setAttendanceState', { isEnd: true });
      else toast.error(t('l_endAttendanceFail'));
    } catch (refusal) {
      toast.warning(failureText(refusal));
    } finally {
      isBusy.value = false;
    }
  }

  async function handleStop(): Promise<void> {
    const question = {
      confirmType: END_QUESTION,
      type: 'warning',
      title: t('l_earlyEndAttendance'),
      confirmText: t('sure'),
      width: 480,
      buttonRightDown: true,
      isShadowClose: false,
    };
    if (isCreator.value && (await isConfirmed(question))) await handleEnd(false);
  }
  onScopeDispose(() => dismissConfirm(END_QUESTION));

  const { part, clockText, isOver } = useTimeLeft(() => void handleEnd(true));
  // An end that failed is tried again as long as the time is over.
  useRecovery(
    () => isOver.value,
    () => handleEnd(true),
  );

  async function correctCount(): Promise<void> {
    try {
      const { exist, signin_num: count } = await ToolService.getAttendanceInit(ownId());
      if (exist && count !== undefined) tools.commit('setAttendanceState', { signInCount: count });
    } catch (error) {
      bigClassIpc.consoleLog(error, 'warn');
    }
  }
  useIntervalFn(() => state.value.isStart && void correctCount(), COUNT_POLL_MS);
  const countAgain = limitRate(() => void correctCount(), LEAST_COUNT_PAUSE_MS);
  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.STUDENT_SIGN_IN_MSG}`, () => {
      tools.commit('setAttendanceState', { signInCount: state.value.signInCount + 1 });
      // The server's last count may have held this student already.
      countAgain();
    }),
  );

  watch(
    () => state.value.isStart,
    (isRunning) => {
      if (!isRunning) return;
      view.value = 'running';
      // Who comes back into a running sign-in has other things to see first.
      isFolded.value = state.value.isReenter;
    },
    { immediate: true },
  );
  watch(
    () => state.value.isEnd,
    (isEnd) => {
      if (!isEnd) return;
      isFolded.value = false;
      dismissConfirm(END_QUESTION);
      void correctCount();
      tools.commit('setAttendanceState', { isStart: false, isReenter: false, duration: 0, leftTime: 0 });
    },
  );

  /** The close icon folds a running sign-in away and closes any other. */
  function handleCloseOrFold(): void {
    if (view.value === 'running' && state.value.isStart) {
      isFolded.value = true;
      return;
    }
    tools.commit('setAttendanceState', {
      isOpen: false,
      isStart: false,
      isUsing: false,
      isEnd: false,
      isReenter: false,
      duration: 0,
      leftTime: 0,
      signInCount: 0,
      createUserId: '',
    });
  }

  return {
    state,
    view,
    isFolded,
    isBusy,
    isCreator,
    duration,
    shownKey,
    part,
    clockText,
    handleStart,
    handleStop,
    handleCloseOrFold,
    showStudents(uniqueKey: string = key()): void {
      shownKey.value = uniqueKey;
      view.value = 'students';
    },
  };
}
