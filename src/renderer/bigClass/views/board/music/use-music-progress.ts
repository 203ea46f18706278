/*
 * Turns the board's reports about its music into a state, a position from 0 to 1 and the last
 * record. `begin` has to come before the first `follow` of another music, because it clears the
 * place and state left by the one before. `position` may also be set from outside, for a place
 * chosen ahead.
 */
import { reactive, ref } from 'vue';

/** States of the board's music, as the whiteboard numbers them. */
export const MusicStatus = {
  ERROR: 1,
  LOADING: 2,
  LOADED: 3,
  PLAYED: 4,
  TIME: 5,
  PAUSED: 6,
  ENDED: 8,
  WAITING: 9,
  PLAYING: 10,
} as const;
type MusicState = 'loading' | 'playing' | 'paused';

const NO_MUSIC = { id: '', status: 0, progress: 0, duration: 0 };
/**
 * With these a smaller position is real and is followed even while a chosen place is awaited.
 */
const BEGINNINGS: readonly number[] = [MusicStatus.ENDED, MusicStatus.LOADED, MusicStatus.WAITING];

export const twoDecimals = (value: number) => Math.round(value * 100) / 100;

/** Which music plays, whether it does, and how far it has come. */
export function useMusicProgress() {
  const info = reactive({ ...NO_MUSIC });
  const state = ref<MusicState>('paused');
  let stateBeforeLoading: MusicState = 'paused';
  /** 0 to 1. A place that was chosen ahead stays shown until the music has come there. */
  const position = ref(0);
  let toldPosition = 0;

  function followState(status: number): void {
    if (status === MusicStatus.LOADING || status === MusicStatus.WAITING) {
      // LOADING and WAITING may follow each other; "loading" itself must not become the state to
      // return to.
      if (state.value !== 'loading') stateBeforeLoading = state.value;
      state.value = 'loading';
    } else if (status === MusicStatus.PLAYED) state.value = 'playing';
    else if (status === MusicStatus.PAUSED || status === MusicStatus.ENDED) state.value = 'paused';
    else if (state.value === 'loading') {
      // Other reports end the loading: PLAYING means it plays, LOADED or TIME bring back what was
      // before.
      state.value = status === MusicStatus.PLAYING ? 'playing' : stateBeforeLoading;
    }
  }

  function followPosition({ status, progress, duration }: typeof info): void {
    if (!duration) return;
    const told = twoDecimals(progress / duration);
    // The two positions differ only after a choice from outside. With 0.3 told and 0.8 chosen,
    // 0.31 is ignored; 0.8 makes them equal again, and from then on steps back count.
    if (told < position.value && !BEGINNINGS.includes(status) && position.value !== toldPosition) return;
    position.value = told;
    toldPosition = told;
  }

  return {
    info,
    state,
    position,
    follow(record: typeof info): void {
      followState(record.status);
      Object.assign(info, record);
      followPosition(info);
    },
    begin(id: string): void {
      Object.assign(info, NO_MUSIC, { id });
      state.value = 'paused';
      stateBeforeLoading = 'paused';
      position.value = 0;
      toldPosition = 0;
    },
    forget: () => void Object.assign(info, NO_MUSIC),
  };
}
