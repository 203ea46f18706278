/*
 * Gathers what the bar tells the sharer, and sends his answers to the class. A passing toast lives
 * in `notice` and is emptied by a timer, while a flag in `longToasts` stands until something takes
 * it down. Store changes and messages from the class raise these flags, except `resumeToastState`,
 * which is left to the caller. The end of a share has to go through `clear`, which lets go of held
 * hands and passes an open question back.
 */
import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import { subWindowIpc as ipc, type RelayedToast } from '@classroom/bridge';
import { useScreenShareModule, useStatusBarModule, useStudentModule } from '@classroom/store';
import { t } from '@foundation/language';
import { shareWindowText } from '../texts';
import type { LongToast } from './bar-bounds';

const TOAST_MS = 3000;

interface BarState {
  /** The class's state has arrived. */
  isReady(): boolean;
  isRunning(): boolean;
}

/** Notices of the class for its sharer: passing ones, and those that stay until they are answered or over. */
export function useBarNotices({ isReady, isRunning }: BarState) {
  const share = useScreenShareModule();
  const student = useStudentModule();
  const status = useStatusBarModule();

  const notice = ref({ type: 'info', message: '' });
  const longToasts = reactive<Record<LongToast, boolean>>({
    cutOffState: false,
    delayTipState: false,
    resumeToastState: false,
    handUpToastState: false,
  });
  const delayTip = reactive({
    title: shareWindowText('delayQuestion'),
    confirmText: t('confirm'),
    confirmTip: '',
    cancelText: t('cancel'),
    times: 0,
  });

  let timer: ReturnType<typeof setTimeout> | undefined;

  function showToast({ type = 'info', message, duration = TOAST_MS }: RelayedToast): void {
    if (!message) return;
    notice.value = { type, message };
    // Without this, a second toast that comes two seconds after the first would be emptied by the
    // first one's timer, after one second instead of three.
    clearTimeout(timer);
    timer = setTimeout(() => (notice.value = { type, message: '' }), duration);
  }

  function answerDelay(isDelayed: boolean): void {
    longToasts.delayTipState = false;
    ipc.notifyBigClassRenderer('class-delay-callback', isDelayed);
  }

  /** The share is over: the class's own window asks the open question again. */
  function clear(): void {
    holdHands(false);
    longToasts.resumeToastState = false;
    longToasts.handUpToastState = false;
    // Carries `times` where an answer carries true or false.
    if (longToasts.delayTipState) ipc.notifyBigClassRenderer('class-delay-callback', delayTip.times);
  }

  /** Their hands stay up for a while: the next one is called meanwhile. */
  const called = ref<readonly string[]>([]);
  // With A, B and C raised and A called, B and C are left. Once all have been called the full list
  // counts again, so this is empty only when no hand is up.
  const hands = computed(() => {
    const waiting = student.handsUpList.filter(({ userId }) => !called.value.includes(userId));
    return waiting.length > 0 ? waiting : student.handsUpList;
  });
  let areHeld = false;
  /** Under the pointer no hand goes down: it moves to its button just then. */
  function holdHands(isHeld: boolean): void {
    // Only a change is sent, so folding, leaving and clearing may each let go without checking
    // first.
    if (isHeld !== areHeld) ipc.notifyBigClassRenderer('hold-hands', isHeld);
    areHeld = isHeld;
  }

  watch(
    () => student.handsUpList.length,
    (count, before) => {
      // Only a rising count raises the notice; a hand that goes down while others stay up changes
      // nothing here. At zero the called ones are forgotten, so a student who raises his hand
      // again counts as waiting.
      if (count === 0) {
        longToasts.handUpToastState = false;
        called.value = [];
      } else if (isReady() && count > before) longToasts.handUpToastState = true;
    },
  );
  watch(
    () => status.isCutOff,
    (isCutOff) => (longToasts.cutOffState = isCutOff),
  );
  watch(
    () => share.getIsShareSound,
    (isOn) => {
      const message = shareWindowText(isOn ? 'soundOn' : 'soundOff');
      if (isReady() && isRunning()) showToast({ type: 'success', message });
    },
  );
  const stops = [
    ipc.registerIpcEvent('on-toast', (options) => showToast(options ?? {})),
    ipc.registerIpcEvent('class-delay-tip', (tip) => {
      if (tip.type === 'response') {
        longToasts.delayTipState = false;
        return;
      }
      // Empty fields are dropped and leave the present texts alone: { title: '', times: 2 }
      // changes only `times`. The question opens only when a title came along.
      const given = Object.entries(tip.data ?? {}).filter(([, value]) => value);
      Object.assign(delayTip, Object.fromEntries(given));
      if (tip.data?.title) longToasts.delayTipState = true;
    }),
  ];
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
    clearTimeout(timer);
  });

  return {
    notice,
    longToasts,
    delayTip,
    /** "" while nobody has raised one. */
    handsText: computed(() => {
      // Names the first of those still waiting: with A called out of A, B and C, it is B with a
      // count of 2. A single hand shows just the name.
      const [first, ...others] = hands.value;
      if (!first) return '';
      const count = others.length + 1;
      return count > 1 ? shareWindowText('hands', { name: first.userName, count }) : `“${first.userName}”`;
    }),
    holdHands,
    showToast,
    answerDelay,
    clear,
    resume: () => ipc.notifyBigClassRenderer('resume-screen-capture'),
    acceptHand(): void {
      // The same hand that `handsText` names. It is read before `called` grows, since that moves
      // `hands` on to the next one.
      const { userId = '' } = hands.value[0] ?? {};
      called.value = [...called.value, userId];
      ipc.notifyBigClassRenderer('hand-up-callback', { flag: true, userId });
    },
  };
}

export type BarNotices = ReturnType<typeof useBarNotices>;
