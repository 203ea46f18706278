/** Pages mark their own title bars with the style `-webkit-app-region: drag`, controls in it with `no-drag`. */
function isTitleBar(target: EventTarget | null): boolean {
  return (
    target instanceof Element && getComputedStyle(target).getPropertyValue('-webkit-app-region') === 'drag'
  );
}

/** Moves the window with the pointer while the user holds the page's title bar. */
export function moveByTitleBar(move: (x: number, y: number) => void): void {
  addEventListener('pointerdown', (start) => {
    if (start.button !== 0 || start.defaultPrevented || !isTitleBar(start.target)) return;
    const [left, top] = [screenX, screenY];
    const follow = (event: PointerEvent) => {
      move(left + event.screenX - start.screenX, top + event.screenY - start.screenY);
    };
    const stop = () => {
      removeEventListener('pointermove', follow);
      removeEventListener('pointerup', stop);
      removeEventListener('pointercancel', stop);
    };
    (start.target as Element).setPointerCapture(start.pointerId);
    addEventListener('pointermove', follow);
    addEventListener('pointerup', stop);
    addEventListener('pointercancel', stop);
  });
}

/** The browser would take a finger on a title bar for scrolling after a few pixels, and end the window's move. */
export function keepFingersOnTitleBar(): void {
  const keep = (event: TouchEvent) => isTitleBar(event.target) && event.preventDefault();
  addEventListener('touchmove', keep, { passive: false });
}

/**
 * What else the system's own title bars do: a double click fills the screen, and presses select no text. Selected text
 * would be dragged instead of the window.
 */
export function behaveAsTitleBar(doubleClicked: () => void): void {
  const isOwn = ({ button, target }: MouseEvent) => button === 0 && isTitleBar(target);
  addEventListener('mousedown', (event) => isOwn(event) && event.preventDefault());
  addEventListener('dblclick', (event) => isOwn(event) && doubleClicked());
}
