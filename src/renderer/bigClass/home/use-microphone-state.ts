import { watch } from 'vue';
import { useStatusBarModule } from '@classroom/store';
import { useDevice } from '@foundation/devices/use-device';
import { useClassroom } from '../page';

/**
 * Whether the own microphone works; the bar of a share, a window of its own, shows it, too. The devices are known once
 * the room is being entered.
 */
export function useMicrophoneState(): void {
  const { problem } = useDevice(useClassroom().services.quorvoTrtc.devices, 'microphone');
  const { commit } = useStatusBarModule();
  watch(problem, (now) => commit('setMicrophoneProblem', now ?? ''), { immediate: true, flush: 'sync' });
}
