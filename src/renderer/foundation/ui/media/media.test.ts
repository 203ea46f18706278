// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { effectScope, shallowRef } from 'vue';
import { useMedia } from './use-media';

test('the mute button gives the volume back that it took', () => {
  const element = document.createElement('audio');
  const { state, toggleMute, setVolume } = effectScope().run(() => useMedia(shallowRef(element)))!;
  setVolume(0.4);
  toggleMute();
  expect([state.volume, element.volume]).toEqual([0, 0]);
  toggleMute();
  expect([state.volume, element.volume]).toEqual([0.4, 0.4]);
  // Dragged to nothing: what the button took last comes back.
  setVolume(0);
  toggleMute();
  expect(element.volume).toBe(0.4);
});
