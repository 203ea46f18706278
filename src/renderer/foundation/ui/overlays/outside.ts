import { onBeforeUnmount, watch } from 'vue';

/** While `isOpen`, Esc or a click outside the elements calls `close`. */
export function useOutsideClose(
  isOpen: () => boolean,
  inside: () => (Element | null | undefined)[],
  close: () => void,
): void {
  function onPress(event: Event): void {
    if (!inside().some((element) => element?.contains(event.target as Node))) close();
  }

  function onKeydown(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    // Stop the event, else a dialog below the popup would close too.
    event.preventDefault();
    event.stopImmediatePropagation();
    close();
  }

  function listen(on: boolean): void {
    const change = on ? window.addEventListener : window.removeEventListener;
    change.call(window, 'pointerdown', onPress, true);
    change.call(window, 'keydown', onKeydown as EventListener, true);
  }

  watch(isOpen, listen, { immediate: true });
  onBeforeUnmount(() => listen(false));
}
