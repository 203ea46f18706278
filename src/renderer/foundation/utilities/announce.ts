/** Time in which several texts come to one. */
const PAUSE_MS = 1000;

let line: HTMLElement | undefined;
let newest = '';
let pending: ReturnType<typeof setTimeout> | undefined;

/**
 * Out of sight, but not `display: none`, which screen readers pass over. Its text never wraps: in a line this narrow
 * each letter would get one of its own, and 2000 of them take the browser seconds.
 */
function createLine(): HTMLElement {
  const element = document.createElement('div');
  element.setAttribute('aria-live', 'polite');
  element.style.cssText =
    'position: fixed; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); white-space: nowrap;';
  document.body.append(element);
  return element;
}

/**
 * Screen readers tell the text once they have finished what they say. Of several within a moment only
 * the newest counts, so that a busy chat doesn't leave them talking for minutes.
 */
export function announce(text: string): void {
  line ??= createLine();
  newest = text;
  // Screen readers read only changes of a line that is there already.
  pending ??= setTimeout(() => {
    pending = undefined;
    line!.textContent = newest;
  }, PAUSE_MS);
}
