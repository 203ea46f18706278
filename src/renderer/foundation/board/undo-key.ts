import { useEventListener } from '@vueuse/core';

const isTyping = (event: Event): boolean => {
  const [target] = event.composedPath();
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
};

/** Ctrl+Z takes back the last stroke, but not while a text is written: there it takes back letters. */
export function useUndoKey(mayDraw: () => boolean, undo: () => void): void {
  useEventListener(window, 'keydown', (event) => {
    const isUndo = event.code === 'KeyZ' && (event.ctrlKey || event.metaKey) && !event.shiftKey;
    if (!isUndo || isTyping(event) || !mayDraw()) return;
    event.preventDefault();
    undo();
  });
}
