const TEXT_FIELD = 'input, textarea, [contenteditable]';

const isInTextField = ({ target }: Event) => target instanceof Element && Boolean(target.closest(TEXT_FIELD));

/** The browser opens a window for whatever is dropped on a page that does not take it. */
function refuseDrop(event: DragEvent): void {
  const { dataTransfer, defaultPrevented } = event;
  if (defaultPrevented || !dataTransfer) return;
  if (!dataTransfer.types.includes('Files') && isInTextField(event)) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}

/** Its menu offers to go back, to print and to see the source. For texts it is of use. */
function refuseMenu(event: MouseEvent): void {
  if (!isInTextField(event) && !getSelection()?.toString()) event.preventDefault();
}

/** Links open a window at the middle button. */
function refuseLink(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('a')) event.preventDefault();
}

const refuseZoom = (event: WheelEvent) => event.ctrlKey && event.preventDefault();

/** Waits for the key, since a listener that may refuse the wheel slows every scrolling down. */
function watchZoomKey({ ctrlKey }: KeyboardEvent): void {
  if (ctrlKey) addEventListener('wheel', refuseZoom, { passive: false });
  else removeEventListener('wheel', refuseZoom);
}

/** What a browser does with the mouse, and a window of its own program does not. */
export function breakBrowserHabits(): void {
  addEventListener('dragover', refuseDrop);
  addEventListener('drop', refuseDrop);
  addEventListener('contextmenu', refuseMenu);
  addEventListener('auxclick', refuseLink);
  addEventListener('keydown', watchZoomKey, { capture: true });
  addEventListener('keyup', watchZoomKey, { capture: true });
}
