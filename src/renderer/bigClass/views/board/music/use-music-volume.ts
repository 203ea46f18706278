/*
 * Keeps one volume for whatever music plays and hands it to the board at each `apply`, which has
 * to be called again for another music or a board made anew. Muting is volume 0.
 */
import { reactive } from 'vue';
import { useClassroom } from '../../../page';

/** Each member's own volume; `musicId` names what plays. */
export function useMusicVolume(musicId: () => string) {
  const { services } = useClassroom();
  const state = reactive({ volume: 1 });
  let volumeBeforeMute = 1;

  function apply(): void {
    const board = services.quorvoBoard?.board;
    board?.setAudioVolume(musicId(), state.volume);
    board?.muteAudio(musicId(), state.volume === 0);
  }
  function setVolume(size: number): void {
    state.volume = size;
    apply();
  }

  return {
    state,
    apply,
    setVolume,
    toggleMute(): void {
      // A volume set to 0 by `setVolume` counts as muted, too.
      if (state.volume === 0) return setVolume(volumeBeforeMute);
      volumeBeforeMute = state.volume;
      setVolume(0);
    },
  };
}
