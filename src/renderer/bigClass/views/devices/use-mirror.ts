import { ref, watch } from 'vue';
import { useClassroom } from '../../page';
import { isMirrorChosen, isMirrored, setMirrored } from '../../services/trtc/video-settings';

/** The own picture as in a mirror, here and for the others; on until the user decides. */
export function useMirror() {
  const { quorvoTrtc } = useClassroom().services;
  const isOn = ref(isMirrorChosen() ? isMirrored() : true);

  function apply(): void {
    setMirrored(isOn.value);
    quorvoTrtc.devices.applyMirror(isOn.value);
  }
  apply();
  watch(isOn, apply);
  return isOn;
}
