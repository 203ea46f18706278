/*
 * Sums up the live in one line of text and a tone for its colour or urgency. The state is computed
 * from the stores and from `useLiveClock`, whose ticking values keep countdown and running time
 * current. The cases are tried in order: the own live, a live that is pushed without this client
 * being in class, the time to the planned start, and last the reminder or "not live".
 */
import { computed, ref } from 'vue';
import { t } from '@foundation/language';
import { formatDuration } from '@foundation/utilities/time';
import { usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { onAirText } from './texts';
import { useLiveClock } from './use-live-clock';

const DAY_S = 86_400;

export interface LiveState {
  /** "live": viewers get it; "late" can be put away. */
  tone: 'live' | 'connecting' | 'calm' | 'late';
  text: string;
}

/**
 * Expects a positive number of seconds. 180 gives 0 days, so the short text with 00:03:00 is
 * taken; 90,000 gives 1 day and 01:00:00.
 */
function untilStart(seconds: number): string {
  const days = Math.floor(seconds / DAY_S);
  const time = formatDuration(seconds % DAY_S, 'hh:mm:ss');
  return days ? onAirText('untilStartDays', { days, time }) : onAirText('untilStart', { time });
}

/** Whether the live runs, who gives it, or when it should begin. */
export function useLiveState() {
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const { secondsToStart, timeText } = useLiveClock();
  const isReminderClosed = ref(false);

  const state = computed((): LiveState => {
    if (live.inClass) {
      const isSeen = room.isStreaming && bar.online && !bar.isOutside;
      const words = onAirText(isSeen ? 'onAir' : 'connecting');
      return { tone: isSeen ? 'live' : 'connecting', text: `${words} ${timeText.value}` };
    }
    if (room.streamPushing) {
      // A round table has no single presenter to name; without a name the plain "live" text is
      // used.
      const name = room.isRoundTable ? '' : room.roomInfo.main_teacher;
      return { tone: 'live', text: name ? onAirText('presents', { name }) : onAirText('onAir') };
    }
    // Undefined means that there is nothing to wait for, while 0 or less means that the start is
    // due, so the two must not be mixed up by a plain truth test.
    const seconds = secondsToStart.value;
    if (seconds !== undefined && seconds > 0) return { tone: 'calm', text: untilStart(seconds) };
    const isAsked = seconds !== undefined && room.qualitySwitch && !isReminderClosed.value;
    return isAsked
      ? { tone: 'late', text: t('l_startLiveTips') }
      : { tone: 'calm', text: onAirText('offAir') };
  });

  // Nothing sets the flag back, so the reminder stays closed as long as this state is in use.
  return { state, closeReminder: () => (isReminderClosed.value = true) };
}
