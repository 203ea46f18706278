const TEXT_FIELD = 'input, textarea, [contenteditable]';

/** The browser opens a window for whatever is dropped on a page that does not take it. */
export function refuseDrops(): void {
  function refuse(event: DragEvent): void {
    const { target, dataTransfer, defaultPrevented } = event;
    if (defaultPrevented || !dataTransfer) return;
    const isText = !dataTransfer.types.includes('Files');
    if (isText && target instanceof Element && target.closest(TEXT_FIELD)) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  }
  addEventListener('dragover', refuse);
  addEventListener('drop', refuse);
}
