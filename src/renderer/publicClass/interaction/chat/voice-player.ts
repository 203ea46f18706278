import { defineStore } from 'pinia';
import { reactive } from 'vue';
import { ChatKind } from '@common/live-messages';
import { isOwnAddress } from '@foundation/bridge';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useRoomModule } from '../../store';
import { textIn, webAddress, type ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { chatText } from './texts';

const LONGEST_START_MS = 20_000;
/** The chat's place among the lists of the live. */
const CHAT_PART = 1;

const addressOf = ({ more }: ChatRow) => webAddress(textIn(more, 'url'));

/** Voices that are heard without a press. One that is still being sent has no address. */
function isVoice(row: ChatRow): boolean {
  const address = addressOf(row);
  return row.kind === ChatKind.voice && address !== '' && (row.isTeacher || isOwnAddress(address));
}

/**
 * Voice messages, one at a time: rows of a long list come and go while one is heard. After each the next one
 * follows; after the last, whatever comes new, until somebody pauses.
 */
export const useVoicePlayer = defineStore('liveVoices', () => {
  const chat = useChatStore();
  const audio = new Audio();
  const state = reactive({ id: '', isPlaying: false, isLoading: false, currentTime: 0 });
  let followsNew = false;
  let watchdog: ReturnType<typeof setTimeout> | undefined;

  const isRecording = () => useRoomModule().roomInfo.reocrd_status === 1;

  function settle(isPlaying: boolean): void {
    clearTimeout(watchdog);
    state.isLoading = false;
    state.isPlaying = isPlaying;
  }

  function pause(): void {
    audio.pause();
    settle(false);
  }

  /** Sound starts, or goes on after a gap, within a bounded time. */
  function awaitSound(): void {
    state.isLoading = true;
    clearTimeout(watchdog);
    watchdog = setTimeout(fail, LONGEST_START_MS);
  }

  function fail(): void {
    if (!state.isLoading && !state.isPlaying) return;
    pause();
    toast.error(chatText('playFailed'));
  }

  function start(row: ChatRow): void {
    if (isRecording()) return;
    const { id } = row;
    const address = addressOf(row);
    if (state.id !== id || audio.src !== address || audio.error) {
      audio.pause();
      Object.assign(state, { id, currentTime: 0 });
      audio.src = address;
    }
    awaitSound();
    // Another voice that is started meanwhile ends this one's promise, too.
    audio.play().catch((error: Error) => error.name === 'AbortError' || fail());
  }

  audio.addEventListener('playing', () => settle(true));
  audio.addEventListener('waiting', () => audio.paused || awaitSound());
  audio.addEventListener('error', fail);
  audio.addEventListener('pause', () => (state.isPlaying = false));
  audio.addEventListener('timeupdate', () => (state.currentTime = audio.currentTime));
  audio.addEventListener('ended', () => {
    settle(false);
    const place = chat.rows.findIndex(({ id }) => id === state.id);
    // The heard one may have been taken back.
    const next = place < 0 ? undefined : chat.rows.slice(place + 1).find(isVoice);
    followsNew = !next;
    if (next) start(next);
  });

  return {
    state,
    pause,
    toggle(row: ChatRow): void {
      if (state.id === row.id && state.isPlaying) {
        followsNew = false;
        pause();
      } else if (isRecording()) toast.warning(t('l_voiceCannotPlay'));
      else start(row);
    },
    seek(row: ChatRow, seconds: number): void {
      if (state.id !== row.id) return;
      audio.currentTime = seconds;
      state.currentTime = seconds;
    },
    /** Plays a message that has just come, if the listener waits for the next one. */
    hear(voice: ChatRow): void {
      const isChatHeard = useRoomModule().roomInfo.current_tab === CHAT_PART;
      if (!followsNew || !isChatHeard || !audio.paused) return;
      followsNew = false;
      start(voice);
    },
  };
});

/** For messages that have just come. */
export function hearVoices(rows: readonly ChatRow[]): void {
  const voice = rows.find((row) => isVoice(row) && !row.isOwn);
  if (voice) useVoicePlayer().hear(voice);
}
