import { reactive, ref } from 'vue';
import type { IconName } from '../icons';
import type { TextKey } from '../language';
import type { BoardCommand } from './drawing';
import type { PenStyle } from './pen-style';
import { BoardTools } from './tools';

export interface DrawingTool {
  /** A tool's number, or what the board does at once. */
  value: number | BoardCommand;
  text: TextKey;
  icon: IconName;
  /** The parts of its style that can be chosen. */
  style?: string;
}

/** Which tool of a bar draws, and how. `choose` is what a press on the tool does. */
export function useToolChoice(
  tools: readonly DrawingTool[],
  { setStyle, choose }: { setStyle(style: PenStyle): void; choose(index: number): unknown },
) {
  const pen = tools.findIndex(({ value }) => value === BoardTools.pen);
  /** Position of the tool in use; -1 for one that the bar doesn't have. */
  const activeItem = ref(pen);
  /** Position of the tool whose styles are open; -1 while none is. */
  const hoverItem = ref(-1);
  const penStyle = reactive<Record<number, PenStyle>>({});

  function applyStyle(): void {
    const style = tools[activeItem.value]?.style && penStyle[activeItem.value];
    if (style) setStyle(style);
  }

  function changeStyle(index: number, style: PenStyle): void {
    penStyle[index] = style;
    if (hoverItem.value === index) void choose(index);
    else if (activeItem.value === index) applyStyle();
  }

  return { activeItem, hoverItem, penStyle, applyStyle, changeStyle };
}
