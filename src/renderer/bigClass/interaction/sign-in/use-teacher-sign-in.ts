import { ref, watch } from 'vue';
import { useToolsModule } from '@classroom/store';
import { dismissConfirm, useRecovery } from '@foundation/ui';
import { useSignInCount } from './use-sign-in-count';
import { END_QUESTION, useSignInOrders } from './use-sign-in-orders';
import { useTimeLeft } from './use-time-left';

/** Milliseconds. */
export const DURATIONS = [30_000, 60_000, 120_000, 300_000, 600_000, 1_800_000];

type View = 'launch' | 'duration' | 'running' | 'records' | 'students';

/** The teaching side lets the students sign in, and looks at who did. */
export function useTeacherSignIn() {
  const tools = useToolsModule();
  const orders = useSignInOrders();
  const { state, isBusy, isCreator, duration, key, handleStart, handleEnd, handleStop } = orders;
  const correctCount = useSignInCount();
  const view = ref<View>('launch');
  const isFolded = ref(false);
  /** The sign-in whose students are listed. */
  const shownKey = ref('');

  const { part, clockText, isOver } = useTimeLeft(() => void handleEnd(true));
  // An end that failed is tried again as long as the time is over.
  useRecovery(
    () => isOver.value,
    () => handleEnd(true),
  );

  watch(
    () => state.value.isStart,
    (isRunning) => {
      if (!isRunning) return;
      view.value = 'running';
      // After a reload the running sign-in stays folded, so that it doesn't cover the class.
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
