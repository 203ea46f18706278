const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), select:not(:disabled), [tabindex]';

/** Elements inside `box` that Tab reaches, in order. */
export function reachableIn(box: Element): HTMLElement[] {
  return [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0,
  );
}

/** Also inside a component with a tree of its own, as the whiteboard's text box. */
export function focusedElement(): Element | null {
  let element = document.activeElement;
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement;
  return element;
}

/** Where the element has gone, the page's main part takes the focus: from nowhere Tab would begin at the page's start. */
export function returnFocus(before: Element | null): void {
  if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  if (before !== document.body && before === focusedElement()) return;
  document.querySelector<HTMLElement>('main[tabindex]')?.focus({ preventScroll: true });
}

export const takesText = (element: Element | null): boolean =>
  Boolean(element?.matches('input, textarea, [contenteditable="true"]'));

/** For the arrow keys: to the next entry of a menu, going round at both ends. */
export function stepThrough(menu: Element | null, distance: number): void {
  const entries = [...(menu?.querySelectorAll<HTMLElement>('button:not(:disabled)') ?? [])];
  const current = entries.indexOf(document.activeElement as HTMLElement);
  const next = current < 0 && distance < 0 ? entries.length - 1 : current + distance;
  entries[(next + entries.length) % entries.length]?.focus();
}

/**
 * A popup stands at the end of the page, yet Tab treats it as if it followed its control: into it from
 * the control, and from its last element on to what follows the control. Tells whether Tab leaves both.
 */
export function tabThroughPopup(event: KeyboardEvent, control: HTMLElement, popup: Element): boolean {
  const inside = reachableIn(popup);
  if (control.contains(event.target as Node)) {
    if (event.shiftKey || inside.length === 0) return true;
    event.preventDefault();
    inside[0]!.focus();
    return false;
  }
  if (event.target !== ((event.shiftKey ? inside[0] : inside.at(-1)) ?? popup)) return false;
  if (event.shiftKey) event.preventDefault();
  control.focus();
  return !event.shiftKey;
}
