/*
 * Mirrors a media element into reactive state and drives it for a player's controls. Each listed
 * event makes `read` copy the element's values into `state`, from which `position` and `clock` are
 * derived. Seeking and volume commands update `state` at once, while `toggle` leaves that to the
 * events its change sets off.
 */
import { computed, reactive, watchEffect, type Ref } from 'vue';
import { secondsToClock } from '../../utilities/time';
import { isUndecodable } from '../../utilities/undecodable';
import { twoDecimals } from './progress-slider';

const EVENTS = [
  'timeupdate',
  'seeking',
  'loadedmetadata',
  'durationchange',
  'play',
  'pause',
  'ended',
  'waiting',
  'volumechange',
  'error',
  'emptied',
  'resize',
];

/** State of a player's `audio` or `video` element, and the commands of its controls. */
export function useMedia(medium: Readonly<Ref<HTMLMediaElement | null>>) {
  const state = reactive({
    currentTime: 0,
    duration: 0,
    isPlaying: false,
    volume: 1,
    hasFailed: false,
    isUndecodable: false,
  });
  /** Volume to restore after muting. */
  let lastVolume = 1;

  function read(): void {
    const element = medium.value;
    if (!element) return;
    state.currentTime = element.currentTime;
    // NaN before the metadata is known and Infinity for an endless stream both become 0, which
    // `position` and `moveTo` take as no known length.
    state.duration = Number.isFinite(element.duration) ? element.duration : 0;
    state.isPlaying = !element.paused;
    state.volume = element.volume;
    state.hasFailed = element.error !== null;
    state.isUndecodable = element instanceof HTMLVideoElement && isUndecodable(element);
  }

  // Runs again when the ref gets another element; the cleanup first takes the listeners off the
  // old one.
  watchEffect((onCleanup) => {
    const element = medium.value;
    if (!element) return;
    for (const event of EVENTS) element.addEventListener(event, read);
    onCleanup(() => EVENTS.forEach((event) => element.removeEventListener(event, read)));
  });

  function moveTo(seconds: number): void {
    if (!medium.value || !state.duration) return;
    // Stays within the medium: skipping -10 s at 4 s goes to 0. Rounding makes 29 of 0.29 × 100,
    // which is slightly less.
    medium.value.currentTime = twoDecimals(Math.min(state.duration, Math.max(0, seconds)));
    read();
  }

  function setVolume(volume: number): void {
    if (medium.value) medium.value.volume = volume;
    state.volume = volume;
  }

  return {
    state,
    /** 0 to 1. */
    position: computed(() => (state.duration ? state.currentTime / state.duration : 0)),
    /** "00:01:05 / 01:10:00" */
    clock: computed(() => `${secondsToClock(state.currentTime)} / ${secondsToClock(state.duration)}`),

    /** After a failure, as by a long break of the network, loads the medium again and goes on at the same place. */
    toggle(): void {
      const element = medium.value;
      if (!element) return;
      if (element.error) {
        const { currentTime, playbackRate } = element;
        element.load();
        // `load` resets position and speed, hence the copies taken before it. It also leaves the
        // element paused, so the check below starts playback.
        Object.assign(element, { currentTime, playbackRate });
      }
      // A file that cannot be played tells so by `hasFailed`.
      if (element.paused) element.play().catch(() => {});
      else element.pause();
    },
    seek: (fraction: number) => moveTo(state.duration * fraction),
    skip: (seconds: number) => moveTo(state.currentTime + seconds),
    setVolume,
    toggleMute(): void {
      // Muted at 0.4, `lastVolume` holds 0.4 and the next call restores it.
      if (state.volume === 0) return setVolume(lastVolume);
      lastVolume = state.volume;
      setVolume(0);
    },
  };
}

export type Media = ReturnType<typeof useMedia>;
