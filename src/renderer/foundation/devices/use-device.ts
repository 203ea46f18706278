/*
 * Keeps the device list, the chosen device and its failure for one kind of device as Vue refs, and
 * exposes them through computed values. The service's events drive it: a change of devices or a
 * retry reads the list again, and an error code of this kind sets the failure. The listeners are
 * handed to `endWithScope`, so call it inside an effect scope.
 */
import { computed, ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import type { DeviceRecord } from '@platform/av-engine';
import type { DeviceService } from './device-service';
import type { DeviceKind, ProblemKind } from './texts';

/** Codes of the engine, without their sign. */
const FAILURES: Partial<Record<number, [DeviceKind, ProblemKind]>> = {
  1111: ['camera', 'missing'],
  1112: ['camera', 'refused'],
  1301: ['camera', 'failed'],
  1314: ['camera', 'refused'],
  1316: ['camera', 'inUse'],
  1302: ['microphone', 'failed'],
  1317: ['microphone', 'refused'],
  1319: ['microphone', 'inUse'],
  10059: ['microphone', 'failed'],
  1321: ['speaker', 'failed'],
};

/** Nothing for errors of something else. */
const failureOf = (code: number) => FAILURES[Math.abs(code)] ?? [];
export const deviceOf = (code: number): DeviceKind | undefined => failureOf(code)[0];

/** The devices of one kind, as they are plugged in and out, and why the current one doesn't work. */
export function useDevice(service: DeviceService, kind: DeviceKind) {
  // The methods are taken off the service and later called without it, so they can't rely on
  // `this`.
  const { list, current, choose } = {
    speaker: {
      list: service.getSpeakerDevicesList,
      current: service.getCurrentSpeakerDevice,
      choose: service.setCurrentSpeakerDevice,
    },
    camera: {
      list: service.getCameraDevicesList,
      current: service.getCurrentCameraDevice,
      choose: service.setCurrentCameraDevice,
    },
    microphone: {
      list: service.getMicDevicesList,
      current: service.getCurrentMicDevice,
      choose: service.setCurrentMicDevice,
    },
  }[kind];

  const devices = ref<DeviceRecord[]>([]);
  const chosen = ref('');
  // Holds only failures that came as an error code; a missing device is derived from the empty
  // list in `problem`.
  const failure = ref<ProblemKind>();

  function read(): void {
    devices.value = list();
    // An empty id of the current device falls through to the first in the list, and to "" when
    // there is none.
    const used = current().deviceId || devices.value[0]?.deviceId || '';
    // Another device beside a broken one repairs nothing.
    if (used !== chosen.value) failure.value = undefined;
    // Set only after the comparison above, which needs the previous id.
    chosen.value = used;
  }
  read();

  const works = () => (failure.value = undefined);
  endWithScope(
    service.on('onDeviceChange', (changed) => changed === kind && read()),
    service.on('onDeviceTried', (tried) => {
      if (tried !== kind) return;
      // Needed before `read`, which keeps the failure as long as the same device is in use.
      works();
      read();
    }),
    service.on('onError', (code) => {
      // An unknown code gives an empty array, so `failed` is undefined and matches no kind.
      const [failed, problem] = failureOf(code);
      if (failed === kind) failure.value = problem;
    }),
    service.on('test-speaker-volume', () => kind === 'speaker' && works()),
  );

  return {
    options: computed(() =>
      devices.value.map(({ deviceId, deviceName }) => ({ value: deviceId, label: deviceName })),
    ),
    chosen: computed({
      get: () => chosen.value,
      // Choosing clears the failure at once, even when the same device is chosen again.
      set: (deviceId) => {
        failure.value = undefined;
        chosen.value = deviceId;
        choose(deviceId);
      },
    }),
    name: computed(() => devices.value.find(({ deviceId }) => deviceId === chosen.value)?.deviceName),
    problem: computed(() => (devices.value.length === 0 ? 'missing' : failure.value)),
  };
}
