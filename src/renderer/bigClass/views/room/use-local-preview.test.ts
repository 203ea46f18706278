// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { shallowRef } from 'vue';
import { useRootStore } from '@classroom/store';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass } from '../../testing/open-class';
import { useLocalPreview } from './use-local-preview';

const device = { deviceId: '1', deviceName: 'Headset' };

// `commit` names the store flag that opens the dialog, and `ends` lists the tests that the preview
// itself has to stop.
test.each([
  { open: 'nothing', ends: ['microphone', 'camera'] },
  { open: 'the beauty dialog', commit: 'IS_SHOW_BEAUTY' as const, ends: ['microphone'] },
  { open: 'the device test', commit: 'IS_SHOW_DEVICE_TEST' as const, ends: [] },
])('the class begins with $open open: the preview ends $ends', ({ commit, ends }) => {
  // Filled by the two stop functions in the order of their calls, so the comparison checks the
  // order too: microphone before camera.
  const ended: string[] = [];
  const devices = Object.assign(new TinyEventEmitter(), {
    getMicDevicesList: () => [device],
    getCurrentMicDevice: () => device,
    getCameraDevicesList: () => [device],
    getCurrentCameraDevice: () => device,
    startMicDeviceTest: () => {},
    startCameraDeviceTest: () => {},
    stopMicDeviceTest: () => ended.push('microphone'),
    stopCameraDeviceTest: () => ended.push('camera'),
  });
  const { enter } = openClass({ services: { quorvoTrtc: { devices } } });
  const { leave } = enter(() => useLocalPreview(shallowRef(document.createElement('div'))));
  // The dialog opens after the preview has been mounted and before it leaves, because the flags
  // are read at unmounting.
  if (commit) useRootStore().commit(commit, true);
  // Leaving stands for the beginning of the class: it unmounts the preview, which then decides
  // what to stop.
  leave();
  expect(ended).toEqual(ends);
});
