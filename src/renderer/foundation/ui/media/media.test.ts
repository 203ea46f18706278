// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { effectScope, shallowRef } from 'vue';
import { useMedia } from './use-media';

test('the mute button gives the volume back that it took', () => {
  const element = document.createElement('audio');
  const { state, toggleMute, setVolume } = effectScope().run(() => useMedia(shallowRef(element)))!;
  setVolume(0.4);
  toggleMute();
  // Muting changes the volume itself to 0, in the shared state as well as on the element, so 0.4
  // has to be remembered elsewhere.
  expect([state.volume, element.volume]).toEqual([0, 0]);
  toggleMute();
  expect([state.volume, element.volume]).toEqual([0.4, 0.4]);
  // Dragged to nothing: what the button took last comes back.
  setVolume(0);
  toggleMute();
  expect(element.volume).toBe(0.4);
});

test('a film that the network has broken off goes on where it stopped', () => {
  const element = document.createElement('video');
  const play = vi.spyOn(element, 'play').mockResolvedValue();
  // Loading anew sets a real element back to its start and to normal speed; the mock does the
  // same, so position and speed must be put back afterwards.
  vi.spyOn(element, 'load').mockImplementation(() => {
    Object.assign(element, { currentTime: 0, playbackRate: 1 });
  });
  const { toggle } = effectScope().run(() => useMedia(shallowRef(element)))!;
  Object.assign(element, { currentTime: 600, playbackRate: 1.5 });
  // Code 2 is the network error of the media standard; error is read-only, hence defineProperty.
  Object.defineProperty(element, 'error', { value: { code: 2 } });
  toggle();
  expect(element).toMatchObject({ currentTime: 600, playbackRate: 1.5 });
  expect(play).toHaveBeenCalledOnce();
});
