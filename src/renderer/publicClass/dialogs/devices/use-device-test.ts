import { computed } from 'vue';
import { publicClassReport } from '@foundation/reports';
import { SystemInfo } from '@foundation/settings';
import { usePublicClass } from '../../page';
import { useRoomModule, useStatusBarModule } from '../../store';
import { openEffects } from '../effects/open-effects';

export function openDeviceTest(): void {
  publicClassReport({ typeName: 'common_active', content: '设备检测' });
  useStatusBarModule().showDeviceTest = true;
}

/** The live goes on with the devices that the test ends with. */
export function useDeviceTest() {
  const { stage, quorvoTrtc, quorvoErrorReport } = usePublicClass().services;
  const { devices } = quorvoTrtc;
  const bar = useStatusBarModule();

  const isMirrored = computed({
    get: () => bar.mirror,
    set: (isOn) => {
      bar.mirror = isOn;
      quorvoTrtc.setLocalRender(isOn);
    },
  });

  function finish(): void {
    const chosen = {
      camera: devices.getCurrentCameraDevice().deviceId,
      microphone: devices.getCurrentMicDevice().deviceId,
      speaker: devices.getCurrentSpeakerDevice().deviceName,
    };
    quorvoErrorReport.report({
      api_url: 'device_test_end',
      api_msg: { ...chosen, macAddr: SystemInfo.getDeviceMac() },
    });
    bar.updateDeviceId(chosen);
    void stage.devices.followCamera(chosen.camera !== '');
    bar.showDeviceTest = false;
    // At a round table the others see the picture at once: the teacher looks at it first.
    if (useRoomModule().isRoundTable) openEffects();
    else bar.defaultDeviceTestEnd = true;
  }

  return { devices, isMirrored, finish };
}
