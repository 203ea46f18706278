import { useEventListener } from '@vueuse/core';
import type { Ref } from 'vue';
import type { RemoteKey } from '@common/remote-control';
import { reachableIn } from '@foundation/ui/overlays/focus';

/** They travel with the key that they change. Held alone, they would use up the commands that a second allows. */
const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'];
/** Leads out of a part of the window in other programs, too. */
const LEAVING_KEY = 'F6';

/**
 * What a helper types. While the watched picture has the focus, keys go to the student and do nothing here; a button,
 * field or dialog that has it keeps them.
 */
export function useRemoteKeys(
  view: Ref<HTMLElement | null>,
  mayHelp: () => boolean,
  send: (key: RemoteKey) => void,
): void {
  const isWorking = () => mayHelp() && document.activeElement === view.value;

  function type(event: KeyboardEvent): void {
    const { key, keyCode, shiftKey: shift, metaKey: meta, altKey: alt, ctrlKey: control } = event;
    if (!MODIFIERS.includes(key)) send({ keyCode, shift, meta, alt, control });
  }

  /** To the first control behind the picture, as Tab would. Some that can be reached at other times can't now. */
  function leave(): void {
    const picture = view.value!;
    const isBehind = (element: Element) =>
      picture.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING;
    for (const control of reachableIn(document.body).filter(isBehind)) {
      control.focus();
      if (document.activeElement === control) return;
    }
  }

  function take(event: KeyboardEvent): void {
    event.preventDefault();
    event.stopPropagation();
    if (event.key === LEAVING_KEY) leave();
    else type(event);
  }

  useEventListener(view, 'keydown', (event) => isWorking() && take(event));
  // Nothing that keeps keys has the focus: nobody has pressed anything yet, or an empty place.
  useEventListener(window, 'keydown', (event) => {
    if (!mayHelp() || !document.activeElement?.matches('body, main')) return;
    view.value?.focus();
    if (isWorking()) take(event);
  });
  // Whoever mutes himself in between goes on typing at the student's.
  useEventListener(window, 'mousedown', (event) => {
    if (isWorking() && (event.target as Element).closest('button')) event.preventDefault();
  });
}
