import { watch } from 'vue';
import { useScreenShareModule } from '@classroom/store';
import { focusedElement, returnFocus } from '@foundation/ui/overlays/focus';

/** While the own screen is shared the room is hidden, and what had the focus in it loses it until it can be seen again. */
export function useShareFocus(isChangingSize: () => boolean): void {
  const share = useScreenShareModule();
  const isHidden = () => share.getIsSelfScreenSharing || isChangingSize();
  let before: Element | null = null;
  watch(isHidden, (isNow) => isNow && (before = focusedElement()));
  watch(isHidden, (isNow) => isNow || returnFocus(before), { flush: 'post' });
}
