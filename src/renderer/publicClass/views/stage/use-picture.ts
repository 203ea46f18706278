import { onBeforeUnmount, onMounted, type ShallowRef } from 'vue';
import { usePublicClass } from '../../page';
import { isOwn } from '../../store';

/** Shows somebody's camera in an element for as long as it stands in the page. */
export function usePicture(view: Readonly<ShallowRef<HTMLElement | null>>, userId: string): void {
  const { stage, quorvoTrtc } = usePublicClass().services;
  let giveBack = () => {};
  onMounted(() => {
    if (isOwn(userId)) giveBack = stage.ownPicture.show(view.value!);
    else {
      quorvoTrtc.startRemoteView(userId, view.value!);
      giveBack = () => quorvoTrtc.stopRemoteView(userId);
    }
  });
  onBeforeUnmount(() => giveBack());
}
