const TEXT_FIELD = 'input, textarea, [contenteditable]';

const isInTextField = ({ target }: Event) => target instanceof Element && Boolean(target.closest(TEXT_FIELD));

/** Cancels drops that the page does not handle: the browser would open them in a new window. */
function refuseDrop(event: DragEvent): void {
  const { dataTransfer, defaultPrevented } = event;
  if (defaultPrevented || !dataTransfer) return;
  if (!dataTransfer.types.includes('Files') && isInTextField(event)) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}

/** Disables the browser's context menu except on text, where copy and paste are needed. */
function refuseMenu(event: MouseEvent): void {
  if (!isInTextField(event) && !getSelection()?.toString()) event.preventDefault();
}

/** Cancels middle clicks on links: they would open a new window. */
function refuseLink(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('a')) event.preventDefault();
}

/** Turns off the browser's default mouse actions that a desktop program does not have. */
export function disableBrowserDefaults(): void {
  addEventListener('dragover', refuseDrop);
  addEventListener('drop', refuseDrop);
  addEventListener('contextmenu', refuseMenu);
  addEventListener('auxclick', refuseLink);
}

/**
 * For two fingers, for Ctrl with the wheel, and for a pinch on a touchpad, which is a wheel with `ctrlKey` though no key is
 * down.
 */
export function disableZoom(): void {
  document.documentElement.style.touchAction = 'pan-x pan-y';
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
}
