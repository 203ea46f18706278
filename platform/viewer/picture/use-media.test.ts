/*
 * Follows one student's microphone through `useMedia`: a teacher turns it off, the room is left
 * and entered again, and the student turns it on himself. The test plays the server by replacing
 * `state` and by keeping the answers to `switch_device` in `asked` until it settles them. Each
 * step starts from where the one before ended.
 */
import { effectScope, nextTick, shallowRef } from 'vue';
import { expect, test, vi } from 'vitest';
import { createSilentEngine } from '@foundation/testing/silent-engine';
import type { LiveConnection } from '../live-connection';
import type { ViewerEntry, ViewerState } from '../wire';
import { useMedia } from './use-media';

const { platform, emit } = createSilentEngine();
vi.mock('@platform/av-engine', async (load) => ({
  ...(await load<object>()),
  createLocalAvPlatform: () => platform,
}));

test('a student whom a teacher silences is silent until he speaks again himself', async () => {
  vi.stubGlobal('location', { origin: '' });
  const setVolume = vi.fn();
  Object.assign(platform.createEngine(), { setAudioCaptureVolume: setVolume });
  // Each call builds new objects, so the watcher of the student's own entry runs even when
  // `mic_on` stays 0.
  const seen = (mic_on: 0 | 1) =>
    ({
      on_air: true,
      connection: { state: 3, mode: 1 },
      stage: [{ user_id: 'anna', user_type: 0, role_type: 2, on_stage: 1, camera_on: 1, mic_on }],
    }) as unknown as ViewerState;
  const state = shallowRef(seen(1));
  const asked: { resolve: () => void; reject: () => void }[] = [];
  const ask = (op: string) =>
    new Promise<void>((resolve, reject) =>
      op === 'switch_device' ? asked.push({ resolve, reject }) : resolve(),
    );
  const entry = { account: {}, viewer: { user_id: 'anna' } } as ViewerEntry;
  const scope = effectScope();
  const media = scope.run(() => useMedia({ state, ask } as unknown as LiveConnection, entry))!;
  // The switch on the page and the volume last given to the engine must agree: true with 100, or
  // false with 0.
  const isHeard = () => [media.devices.microphone, setVolume.mock.lastCall?.[0]];
  await vi.waitFor(() => expect(isHeard()).toEqual([true, 100]));

  state.value = seen(0);
  await nextTick();
  expect(isHeard()).toEqual([false, 0]);

  // Sound and pictures break off and come back.
  emit('onExitRoom', 0);
  await nextTick();
  emit('onEnterRoom', 100);
  await vi.waitFor(() => expect(media.isOnStage.value).toBe(true));
  // `isOnStage` turns true before the devices are set, because `followStage` first waits for
  // `prepare`.
  await new Promise(setImmediate);
  expect(isHeard()).toEqual([false, 0]);

  const press = media.switchMicrophone();
  // Something else has changed before the server hears of it.
  state.value = seen(0);
  await nextTick();
  // While the switch is under way the server's 0 counts as older news and must not turn the
  // microphone off.
  expect(isHeard()).toEqual([true, 100]);
  // Once the request has failed, nothing holds `obey` back and the server's 0 applies again.
  asked.shift()!.reject();
  await press;
  expect(isHeard()).toEqual([false, 0]);
  scope.stop();
});
