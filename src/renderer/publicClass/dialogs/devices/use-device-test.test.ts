// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { RoomInfo } from '../../records';
import { useBeautyModule, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { openDeviceTest, useDeviceTest } from './use-device-test';

/**
 * An empty id also gives an empty name, so device('') describes a missing camera.
 */
const device = (deviceId: string) => ({ deviceId, deviceName: deviceId && `Name of ${deviceId}` });
const followCamera = vi.fn();
const report = vi.fn();

beforeEach(() => void vi.clearAllMocks());

function open(camera: string, room?: Partial<RoomInfo>) {
  const live = openLive({
    room,
    services: {
      stage: { devices: { followCamera } },
      quorvoTrtc: {
        devices: {
          getCurrentCameraDevice: () => device(camera),
          getCurrentMicDevice: () => device('m2'),
          getCurrentSpeakerDevice: () => device('s2'),
        },
        setLocalRender() {},
      },
      quorvoErrorReport: { report },
    },
  });
  // The store is returned beside the composable's own results, so a test can look at what finish
  // wrote there.
  return { bar: useStatusBarModule(), ...live.enter(useDeviceTest) };
}

test('the live goes on with the devices in use at the end of the test', () => {
  const { bar, finish } = open('c2');
  // These are the devices from before the test. The stubbed getters report c2 and m2, and finish
  // has to replace the old ids with them.
  bar.updateDeviceId({ camera: 'c1', microphone: 'm1' });
  openDeviceTest();
  expect(bar.showDeviceTest).toBe(true);
  finish();
  // The speaker is kept by its name and the other two by their id, because finish reads deviceName
  // for the speaker alone.
  expect(bar.deviceIdMap).toEqual({ camera: 'c2', microphone: 'm2', speaker: 'Name of s2' });
  expect([bar.showDeviceTest, bar.defaultDeviceTestEnd]).toEqual([false, true]);
  expect(followCamera.mock.calls).toEqual([[true]]);
  // lastCall is a list of arguments, hence the array around the object. toMatchObject leaves
  // further fields such as macAddr unchecked.
  expect(report.mock.lastCall).toMatchObject([{ api_url: 'device_test_end', api_msg: { camera: 'c2' } }]);
});

test('without a camera there is no picture', () => {
  // The empty id makes the comparison with '' in finish false, and that result goes to
  // followCamera.
  open('').finish();
  expect(followCamera.mock.calls).toEqual([[false]]);
});

test('a teacher of a round table sees himself before the others do', () => {
  const { bar, finish } = open('c2', { is_round_table_on: 1 });
  finish();
  // The test is closed but not marked as ended: in this branch finish calls openEffects instead,
  // which sets beautyDialogState to 0.
  expect([bar.showDeviceTest, bar.defaultDeviceTestEnd]).toEqual([false, false]);
  expect(useBeautyModule().beautyDialogState).toBe(0);
});
