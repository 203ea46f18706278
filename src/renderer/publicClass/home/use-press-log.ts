/*
 * Writes a line to the log for each click on a control, and ignores clicks elsewhere.
 */
import { useEventListener } from '@vueuse/core';
import { usePublicClass } from '../page';

const PRESSED = 'button, a, label, [role="menuitem"], [role="option"], [role="tab"]';
const LONGEST_NAME = 40;

/** A log that a teacher sends in tells what he has pressed. */
export function usePressLog(): void {
  const { ipc } = usePublicClass();
  // Capturing hears the click before the control does, even if its handler stops the event.
  useEventListener(
    document,
    'click',
    ({ target }) => {
      const pressed = target instanceof Element ? target.closest<HTMLElement>(PRESSED) : undefined;
      if (!pressed) return;
      // An icon without text is named by its label or title.
      const name = pressed.ariaLabel || pressed.textContent.trim() || pressed.title;
      ipc.consoleLog(`user operation: [${name.slice(0, LONGEST_NAME)}]`, 'info');
    },
    { capture: true },
  );
}
