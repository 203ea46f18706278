import { onBeforeUnmount, ref } from 'vue';
import { bigClassKpiReport } from '@foundation/reports';
import { useClassroom } from '../../page';
import { ownSending } from './own-member';

/** Weak, medium and strong suppression, as the engine knows them. */
const DENOISE_LEVELS = [30, 60, 100] as const;
const STRONGEST = DENOISE_LEVELS.length - 1;

/** For as long as the microphone is tested nobody hears it off the podium; a new setting holds when it ends. */
export function useNoiseSettings() {
  const { quorvoTrtc } = useClassroom().services;
  const { rtcCloud, sound } = quorvoTrtc;

  const stored = sound.getAECConfig();
  const storedStrength = stored ? DENOISE_LEVELS.indexOf(stored.level) : -1;
  const before = {
    isOn: stored ? Boolean(stored.enable) : true,
    strength: storedStrength < 0 ? STRONGEST : storedStrength,
  };
  const isDenoised = ref(before.isOn);
  const strength = ref(before.strength);

  const { isOnAir, isMuted } = ownSending();
  rtcCloud.setCurrentMicDeviceVolume(100);
  rtcCloud.muteLocalAudio(!isOnAir || isMuted);

  /** True when the setting was a new one; local sound then runs. */
  function applyDenoise(): boolean {
    if (isDenoised.value === before.isOn && strength.value === before.strength) return false;
    const value = DENOISE_LEVELS[strength.value]!;
    const report_content = `是否开启降噪 ${isDenoised.value} , ${value}`;
    bigClassKpiReport({ api_msg: '3A配置', report_content }, { kpi_key: 'init' });
    sound.setAECConfig({ enable: isDenoised.value ? 1 : 0, level: value });
    return true;
  }

  onBeforeUnmount(() => {
    const { isOnAir, isMuted } = ownSending();
    if (applyDenoise() && !isOnAir) quorvoTrtc.stopLocalAudio();
    rtcCloud.muteLocalAudio(false);
    quorvoTrtc.muteLocalAudio(isMuted);
  });
  return { isDenoised, strength };
}
