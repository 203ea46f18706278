import { readonly, ref, type Ref, type ShallowRef } from 'vue';
import { useElementVisibility, useIntervalFn } from '@vueuse/core';

const LOOK_MS = 500;
/** Looks, not time: a computer that was asleep or busy has neither looked nor got pictures. */
const LOOKS_WITHOUT_PICTURE = 10;

/**
 * Whether somebody's last picture only stays in sight: his line is dead, and the room doesn't know it yet. Cameras send
 * pictures of a still scene, too.
 */
export function useStillPicture(view: Readonly<ShallowRef<HTMLElement | null>>): Readonly<Ref<boolean>> {
  const isStill = ref(false);
  const isInSight = useElementVisibility(view);
  let shown = 0;
  let looks = 0;

  function look(): void {
    const video = view.value?.querySelector('video');
    const hasPicture = video && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
    const pictures = hasPicture ? video.getVideoPlaybackQuality().totalVideoFrames : 0;
    if (!hasPicture || (pictures !== shown && !hasEnded(video))) {
      isStill.value = false;
      looks = 0;
    } else if (document.hidden || !isInSight.value) {
      // Pictures that nobody sees aren't sent, and need a moment to come back.
      looks = 0;
    } else if (++looks >= LOOKS_WITHOUT_PICTURE) isStill.value = true;
    shown = pictures;
  }
  useIntervalFn(look, LOOK_MS);

  return readonly(isStill);
}

/** The browser shows the last picture once more then. */
const hasEnded = ({ srcObject }: HTMLVideoElement) => srcObject instanceof MediaStream && !srcObject.active;
