import { onBeforeUnmount, onBeforeUpdate, onMounted, onUpdated, watch, type Ref } from 'vue';
import { focusedElement, takesText } from '@foundation/ui/overlays/focus';
import { announce } from '@foundation/utilities/announce';
import { isAwaited, type ToolName } from './chosen-tool';
import { toolWindowText } from './texts';

interface FocusedTool {
  name: ToolName;
  title: string;
  /** It waits for this user's answer. */
  asks: boolean;
}

/**
 * Whoever opens a tool goes on in it; when it closes, the focus returns to where it was. A tool that asks is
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

  const holdsFocus = () => Boolean(frame.value?.contains(document.activeElement));

  // The pressed button may go with its step of the tool.
  let heldFocus = false;
  onBeforeUpdate(() => (heldFocus = holdsFocus()));
  onUpdated(() => {
    if (heldFocus && document.activeElement === document.body) frame.value?.focus({ preventScroll: true });
  });

  onBeforeUnmount(() => {
    if (!holdsFocus()) return;
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
  });

  return takeFocus;
}
