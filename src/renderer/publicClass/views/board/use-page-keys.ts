import { useEventListener } from '@vueuse/core';
import { usePublicClass } from '../../page';
import { useBoardModule } from '../../store';

const TURNS: Partial<Record<string, 1 | -1>> = {
  PageUp: -1,
  ArrowLeft: -1,
  ArrowUp: -1,
  PageDown: 1,
  ArrowRight: 1,
  ArrowDown: 1,
};
/** Text is edited, and what lies above the room has its own use for the keys. */
const HAS_OWN_USE =
  'input, textarea, select, [contenteditable], [role="dialog"], [role="menu"], [role="listbox"]';

/** Page and arrow keys turn the pages of what this teacher presents. */
export function usePageKeys(): void {
  const { presentation } = usePublicClass().services;
  useEventListener(window, 'keydown', (event) => {
    const by = TURNS[event.key];
    const isOthers = event.target instanceof Element && event.target.closest(HAS_OWN_USE);
    if (!by || isOthers || event.defaultPrevented || !useBoardModule().isNeedGetKey) return;
    event.preventDefault();
    presentation.turn(by);
  });
}
