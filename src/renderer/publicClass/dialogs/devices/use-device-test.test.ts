// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { publicClassIpc } from '../../bridge';
import { useBeautyModule, useRoomModule, useStatusBarModule } from '../../store';
import { openDeviceTest, useDeviceTest } from './use-device-test';

const device = (deviceId: string) => ({ deviceId, deviceName: deviceId && `Name of ${deviceId}` });
const switchCamera = vi.fn();
const report = vi.fn();

function enter(camera: string) {
  const devices = {
    getCurrentCameraDevice: () => device(camera),
    getCurrentMicDevice: () => device('m2'),
    getCurrentSpeakerDevice: () => device('s2'),
  };
  const services = {
    stage: { devices: { switchCamera } },
    quorvoTrtc: { devices, setLocalRender: vi.fn() },
    quorvoErrorReport: { report },
  };
  return enterView(useDeviceTest, createPage({ ipc: publicClassIpc, services }));
}

beforeEach(() => {
  setPageStage();
  setActivePinia(createPinia());
  vi.clearAllMocks();
});

test('the live goes on with the devices in use at the end of the test', () => {
  const bar = useStatusBarModule();
  bar.updateDeviceId({ camera: 'c1', microphone: 'm1' });
  openDeviceTest();
  expect(bar.showDeviceTest).toBe(true);
  enter('c2').finish();
  expect(bar.deviceIdMap).toEqual({ camera: 'c2', microphone: 'm2', speaker: 'Name of s2' });
  expect([bar.showDeviceTest, bar.defaultDeviceTestEnd]).toEqual([false, true]);
  expect(switchCamera).not.toHaveBeenCalled();
  expect(report.mock.lastCall).toMatchObject([{ api_url: 'device_test_end', api_msg: { camera: 'c2' } }]);
});

test('without a camera it is switched off for everybody, unless it is off already', () => {
  const { finish } = enter('');
  finish();
  expect(switchCamera.mock.calls).toEqual([[false]]);
  useStatusBarModule().iscameraOn = false;
  finish();
  expect(switchCamera).toHaveBeenCalledTimes(1);
});

test('a teacher of a round table sees himself before the others do', () => {
  useRoomModule().setRoomInfo({ is_round_table_on: 1 });
  const bar = useStatusBarModule();
  enter('c2').finish();
  expect([bar.showDeviceTest, bar.defaultDeviceTestEnd]).toEqual([false, false]);
  expect(useBeautyModule().beautyDialogState).toBe(0);
});
