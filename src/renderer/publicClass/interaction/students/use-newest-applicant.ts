/*
 * Holds the latest applicant for a connection and lets him go after a set time. Two timers share
 * this: one marks the time as over and closes unless the pointer is on him, the other closes after
 * the pointer has left.
 */
import { useTimeoutFn } from '@vueuse/core';
import { ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import type { LiveApplicant } from '@common/live-messages';
import { numbersOf } from '@common/wire-numbers';
import { APPLICANT_LEAVES_MS, APPLICANT_SHOWN_MS } from '../../constants/times';
import { usePublicClass } from '../../page';
import { useMeetingListModule } from '../../store';

const readApplicant = numbersOf<LiveApplicant>('connect_mode');

/** The newest applicant, shown for a while unless the open list has him; never taken away under the pointer. */
export function useNewestApplicant() {
  const { quorvoTim } = usePublicClass().services;
  const applicant = ref<LiveApplicant>();
  let isPointed = false;
  let isOver = false;

  const close = () => {
    applicant.value = undefined;
    // Reset here too, because a notice that vanishes under the pointer may never report its
    // leaving; the next applicant would then stay.
    isPointed = false;
  };
  const shown = useTimeoutFn(
    () => {
      isOver = true;
      if (!isPointed) close();
    },
    APPLICANT_SHOWN_MS,
    { immediate: false },
  );
  // If the pointer leaves before the time is over, this does nothing and the first timer closes as
  // usual.
  const leaving = useTimeoutFn(() => isOver && close(), APPLICANT_LEAVES_MS, { immediate: false });

  function point(isInside: boolean): void {
    isPointed = isInside;
    if (isInside) leaving.stop();
    else leaving.start();
  }

  const forget = (userId: string) => {
    // Compared by id, so news about an earlier applicant leaves the present one alone.
    if (applicant.value?.from_user_id === userId) close();
  };
  endWithScope(
    quorvoTim.on('apply_connect', (list) => {
      const newest = Array.isArray(list) ? list[0] : undefined;
      if (!newest?.from_user_id || useMeetingListModule().showMeetingList) return;
      const from_user_name = newest.from_user_name || newest.from_user_id;
      applicant.value = { ...readApplicant(newest), from_user_name };
      isOver = false;
      // Starting again cancels the running timer, so each new applicant gets the full time.
      shown.start();
    }),
    quorvoTim.on('cancel_apply', ({ from_user_id }) => forget(from_user_id)),
    quorvoTim.on('agree_apply', ({ to_user_id }) => forget(to_user_id)),
    quorvoTim.on('forbid_user_info', ({ user_id }) => forget(user_id)),
  );
  return { applicant, close, point };
}
