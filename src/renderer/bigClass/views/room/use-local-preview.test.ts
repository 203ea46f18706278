// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test, vi } from 'vitest';
import { shallowRef } from 'vue';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useLocalPreview } from './use-local-preview';

const device = { deviceId: '1', deviceName: 'Headset' };

test.each([
  { open: 'nothing', ends: ['microphone', 'camera'] },
  { open: 'the beauty dialog', commit: 'IS_SHOW_BEAUTY' as const, ends: ['microphone'] },
  { open: 'the device test', commit: 'IS_SHOW_DEVICE_TEST' as const, ends: [] },
])('the class begins with $open open: the preview ends $ends', ({ commit, ends }) => {
  setPageStage();
  setActivePinia(createPinia());
  usePersonalInfoModule().commit('setUserInfo', { user_id: 'lt_1' });
  const ended: string[] = [];
  const devices = Object.assign(new TinyEventEmitter(), {
    getMicDevicesList: () => [device],
    getCurrentMicDevice: () => device,
    getCameraDevicesList: () => [device],
    getCurrentCameraDevice: () => device,
    startMicDeviceTest: vi.fn(),
    startCameraDeviceTest: vi.fn(),
    stopMicDeviceTest: () => ended.push('microphone'),
    stopCameraDeviceTest: () => ended.push('camera'),
  });
  const services = { quorvoTrtc: Object.assign(new TinyEventEmitter(), { devices }) };
  const { leave } = enterView(
    () => useLocalPreview(shallowRef(document.createElement('div'))),
    createPage({ ipc: {} as never, services }),
  );
  if (commit) useRootStore().commit(commit, true);
  leave();
  expect(ended).toEqual(ends);
});
