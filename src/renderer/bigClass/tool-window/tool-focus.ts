import { useEventListener } from '@vueuse/core';
import { onBeforeUnmount, onMounted, onUpdated, watch, type Ref } from 'vue';
import { focusedElement, takesText } from '@foundation/ui/overlays/focus';
import { announce } from '@foundation/utilities/announce';
import { isAwaited, type ToolName } from './chosen-tool';
import { toolWindowText } from './texts';

interface FocusedTool {
  name: ToolName;
  title: string;
  /** The tool waits for this user's answer. */
  asks: boolean;
}

/**
 * An opened tool gets the focus; when it closes, the focus returns to where it was. A tool that asks is
 * told to screen readers, and takes the focus unless somebody is typing or has a dialog before him.
 */
export function useToolFocus(
  frame: Readonly<Ref<HTMLElement | null>>,
  tool: () => FocusedTool,
  isAboveDialogs: () => boolean,
) {
  let before: Element | null = null;

  function takeFocus(): void {
    const focused = focusedElement();
    if (!frame.value || frame.value.contains(focused)) return;
    before = focused;
    frame.value.focus({ preventScroll: true });
  }

  function ask(): void {
    announce(toolWindowText('waiting', { tool: tool().title }));
    const focused = focusedElement();
    const isBusy = takesText(focused) || (focused?.closest('[aria-modal]') && !isAboveDialogs());
    if (!isBusy) takeFocus();
  }

  onMounted(() => {
    if (isAwaited(tool().name)) takeFocus();
    watch(
      () => tool().asks,
      (asks) => asks && ask(),
      { immediate: true },
    );
  });

  /** The element in the tool that has the focus, or had it until it was disabled or went with its step. */
  let last: Element | undefined;
  useEventListener(document, ['focusin', 'pointerdown'], ({ target }) => {
    last = frame.value?.contains(target as Node) ? (target as Element) : undefined;
  });
  onUpdated(() => {
    const isLost = last && (!last.isConnected || last.matches(':disabled'));
    if (isLost && document.activeElement === document.body) frame.value?.focus({ preventScroll: true });
  });

  onBeforeUnmount(() => {
    if (!frame.value?.contains(document.activeElement)) return;
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
  });

  return takeFocus;
}
