/*
 * Sends an SMS code to the phone that getPhone returns at the moment of the press, and counts down
 * the seconds until the next one may be sent. The ref secondsLeft carries the whole state: it
 * blocks send, and isWaiting and label are computed from it. A failed request ends the wait at
 * once and shows a text chosen by the failure's code.
 */
import { computed, onScopeDispose, ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { t, type TextKey } from '@foundation/language';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui';
import { debounceFn } from '@foundation/utilities';
import { useEntrance } from '../page';
import { NATION_CODE } from './phone-fields';

const WAIT_SECONDS = 60;
const DOUBLE_CLICK_MS = 100;
/** The server says why in words for the user. */
const REFUSED = 1;

const FAILURE_TEXTS: Record<number, TextKey> = {
  [FailureCodes.NO_ANSWER]: 'networkTryLater',
  199: 'c_serverErrorTip',
  10001: 'c_serverErrorTip',
};

/** The button that sends an SMS code: one request a press, then a minute's wait. */
export function useSmsCode(getPhone: () => string | undefined) {
  const { services } = useEntrance();
  const secondsLeft = ref(0);
  let timer: ReturnType<typeof setInterval> | undefined;

  function stopCountdown(): void {
    clearInterval(timer);
    secondsLeft.value = 0;
  }

  function startCountdown(): void {
    // Each tick measures against a fixed end instead of subtracting one, so late ticks don't
    // stretch the wait: a tick at 5.3 seconds shows 55.
    const end = steadyNow() + WAIT_SECONDS * 1000;
    secondsLeft.value = WAIT_SECONDS;
    timer = setInterval(() => {
      secondsLeft.value = Math.max(0, Math.round((end - steadyNow()) / 1000));
      if (secondsLeft.value === 0) stopCountdown();
    }, 1000);
  }

  async function send(): Promise<void> {
    const phone = getPhone();
    if (!phone || secondsLeft.value > 0) return;
    // Starts before the request, so that a press while it is still running is turned away too.
    startCountdown();
    try {
      await services.user.getNotVerifySmsCode(phone, NATION_CODE);
      toast.success(t('SMSCodeSuccess'));
    } catch (error) {
      stopCountdown();
      toast.closeAll();
      toast.error(failureText(error));
    }
  }

  // Without this the interval would go on ticking after its owner has gone.
  onScopeDispose(stopCountdown);
  return {
    getSmsCode: debounceFn(() => void send(), DOUBLE_CLICK_MS),
    isWaiting: computed(() => secondsLeft.value > 0),
    label: computed(() => (secondsLeft.value > 0 ? `${t('resend')}(${secondsLeft.value}s)` : t('sendCode'))),
  };
}

function failureText(error: unknown): string {
  if (!(error instanceof HttpFailure)) return t('networkAnomaly');
  if (error.code === REFUSED) return error.msg;
  // Codes that the table lacks get the general network text.
  return t(FAILURE_TEXTS[error.code ?? 0] ?? 'networkAnomaly');
}
