import { onBeforeUnmount, ref, watch, type Ref } from 'vue';
import { debounceFn } from '../../utilities/rate-limits';
import { zIndexOf, type GlobalLayer } from '../layers';
import { focusedElement, reachableIn, returnFocus, takesText } from './focus';

interface OpenDialog {
  box: HTMLElement;
  zIndex: number;
  /** Gets the focus back afterwards. */
  before: Element | null;
}

/** Open dialogs, the topmost last: it alone answers the keyboard. */
const open: OpenDialog[] = [];

const TYPING_PAUSE_MS = 1000;

/** A user who is typing when the dialog opens goes on until he sees it: his next blank must press no button. */
function ignoreTyping(box: HTMLElement): void {
  const stop = debounceFn(() => box.removeEventListener('keydown', ignore, true), TYPING_PAUSE_MS);
  function ignore(event: KeyboardEvent): void {
    event.preventDefault();
    event.stopPropagation();
    stop();
  }
  box.addEventListener('keydown', ignore, true);
  stop();
}

/** Keeps Tab inside the box, going round at both ends. */
function turnRound(box: HTMLElement, event: KeyboardEvent): void {
  // Popups of controls in the box handle Tab themselves.
  if (event.target !== document.body && !box.contains(event.target as Node)) return;
  const reachable = reachableIn(box);
  const edge = event.shiftKey ? reachable[0] : reachable.at(-1);
  const active = document.activeElement;
  if (active && active !== edge && active !== box && box.contains(active)) return;
  event.preventDefault();
  (event.shiftKey ? reachable.at(-1) : reachable[0])?.focus();
}

/**
 * While the box is shown it holds the focus: first the element marked `autofocus`, else the box itself.
 * Esc calls `onEscape`. Afterwards the focus returns to where it was. Gives the z-index to stand at.
 */
export function useModalFocus(
  box: Readonly<Ref<HTMLElement | null>>,
  isOpen: () => boolean,
  onEscape: () => void,
  layer: () => GlobalLayer = () => 'mainDialog',
): Readonly<Ref<number>> {
  const zIndex = ref(zIndexOf('global', layer())!);
  let held: OpenDialog | undefined;

  function onKeydown(event: KeyboardEvent): void {
    if (!held || open.at(-1) !== held || event.defaultPrevented || event.isComposing) return;
    if (event.key === 'Tab') turnRound(held.box, event);
    if (event.key === 'Escape') {
      event.preventDefault();
      onEscape();
    }
  }

  function hold(element: HTMLElement): void {
    const before = focusedElement();
    // A dialog opened from another is never stacked below it.
    zIndex.value = Math.max(zIndexOf('global', layer())!, ...open.map((dialog) => dialog.zIndex));
    held = { box: element, zIndex: zIndex.value, before };
    open.push(held);
    document.addEventListener('keydown', onKeydown);
    const first = element.querySelector<HTMLElement>('[autofocus]') ?? element;
    first.focus({ preventScroll: true });
    if (takesText(before) && !takesText(first)) ignoreTyping(element);
  }

  function release(): void {
    if (!held) return;
    const { before } = held;
    const place = open.indexOf(held);
    open.splice(place, 1);
    held = undefined;
    document.removeEventListener('keydown', onKeydown);
    // The dialog above keeps the focus. It was opened from this one, where nothing can take it back.
    const above = open[place];
    if (above) above.before = before;
    else returnFocus(before);
  }

  watch(
    () => (isOpen() ? box.value : null),
    (element) => (element ? hold(element) : release()),
    { immediate: true, flush: 'post' },
  );
  onBeforeUnmount(release);
  return zIndex;
}
