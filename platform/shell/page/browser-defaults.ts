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

const refuseZoom = (event: WheelEvent) => event.ctrlKey && event.preventDefault();

/** Adds the non-passive wheel listener only while Ctrl is down, because it slows scrolling. */
function watchZoomKey({ ctrlKey }: KeyboardEvent): void {
  if (ctrlKey) addEventListener('wheel', refuseZoom, { passive: false });
  else removeEventListener('wheel', refuseZoom);
}

/** Turns off the browser's default mouse actions that a desktop program does not have. */
export function disableBrowserDefaults(): void {
  addEventListener('dragover', refuseDrop);
  addEventListener('drop', refuseDrop);
  addEventListener('contextmenu', refuseMenu);
  addEventListener('auxclick', refuseLink);
  addEventListener('keydown', watchZoomKey, { capture: true });
  addEventListener('keyup', watchZoomKey, { capture: true });
}
