import { onBeforeUnmount, onMounted, ref } from 'vue';
import { bigClassKpiReport } from '@foundation/reports';
import { useClassroom } from '../../page';
import { ownSending } from './own-member';

const LEVEL_REPORT_MS = 300;
/** Weak, medium and strong suppression, as the engine knows them. */
const DENOISE_LEVELS = [30, 60, 100] as const;
const STRONGEST = DENOISE_LEVELS.length - 1;

/** Listens to the microphone while its step is shown; a new noise setting holds when the step is left. */
export function useMicrophoneTest() {
  const { quorvoTrtc } = useClassroom().services;
  const { rtcCloud } = quorvoTrtc;

  const stored = quorvoTrtc.getAECConfig();
  const storedStrength = stored ? DENOISE_LEVELS.indexOf(stored.level) : -1;
  const before = {
    isOn: stored ? Boolean(stored.enable) : true,
    strength: storedStrength < 0 ? STRONGEST : storedStrength,
  };
  const isDenoised = ref(before.isOn);
  const strength = ref(before.strength);
  /** 0 to 100. */
  const level = ref(0);

  function start(): void {
    const { isOnAir, isMuted } = ownSending();
    rtcCloud.setCurrentMicDeviceVolume(100);
    rtcCloud.muteLocalAudio(!isOnAir || isMuted);
    quorvoTrtc.startMicDeviceTest(LEVEL_REPORT_MS);
  }

  /** True when the setting was a new one; local sound then runs. */
  function applyDenoise(): boolean {
    if (isDenoised.value === before.isOn && strength.value === before.strength) return false;
    const value = DENOISE_LEVELS[strength.value]!;
    const report_content = `是否开启降噪 ${isDenoised.value} , ${value}`;
    bigClassKpiReport({ api_msg: '3A配置', report_content }, { kpi_key: 'init' });
    quorvoTrtc.setAECConfig({ enable: isDenoised.value ? 1 : 0, level: value });
    return true;
  }

  function stop(): void {
    const { isOnAir, isMuted } = ownSending();
    const isChanged = applyDenoise();
    quorvoTrtc.stopMicDeviceTest();
    quorvoTrtc.testMicVolume = 0;
    if (isChanged && !isOnAir) quorvoTrtc.stopLocalAudio();
    rtcCloud.muteLocalAudio(false);
    quorvoTrtc.muteLocalAudio(isMuted);
  }

  onMounted(start);
  const stopListening = quorvoTrtc.on('test-mic-volume', (volume) => (level.value = volume));
  onBeforeUnmount(() => {
    stopListening();
    stop();
  });
  return { level, isDenoised, strength, start };
}
