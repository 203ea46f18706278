import { reactive, ref, watch } from 'vue';
import { useAuthModule, usePersonalInfoModule } from '@classroom/store';
import { BoardTools, followBoard, useUndoKey } from '@foundation/board';
import type { PenStyle } from '@foundation/board/pen-style';
import type { IconName } from '@foundation/icons';
import { t, type TextKey } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../../page';
import { boardText } from '../texts';

export interface DrawingTool {
  /** A tool's number, or what the board does at once. */
  value: number | 'clear' | 'undo' | 'redo';
  text: TextKey;
  icon: IconName;
  /** What can be chosen of its style. */
  style?: string;
  isStaffOnly?: boolean;
}

const SELECT = 10;

export const DRAWING_TOOLS: readonly DrawingTool[] = [
  { value: SELECT, text: 'c_clickSelect', icon: 'mouse' },
  { value: BoardTools.laser, text: 'c_laserPoint', icon: 'laser', isStaffOnly: true },
  { value: BoardTools.pen, text: 'c_paintBrush', icon: 'pen', style: 'weight,color' },
  { value: BoardTools.line, text: 'c_line', icon: 'line', style: 'type,weight,color' },
  { value: BoardTools.text, text: 'c_textBox', icon: 'text', style: 'font,color' },
  { value: BoardTools.eraser, text: 'c_erasser', icon: 'eraser' },
  { value: 'clear', text: 'c_boardDelete', icon: 'dustbin', isStaffOnly: true },
  { value: 'undo', text: 'c_undo', icon: 'undo' },
  { value: 'redo', text: 'c_redo', icon: 'redo' },
];
const PEN = DRAWING_TOOLS.findIndex(({ value }) => value === BoardTools.pen);

/** Which tool draws on the board, and how. `isDisabled`: no tool can be used now. */
export function useDrawingTools(isDisabled: () => boolean) {
  const { services } = useClassroom();
  const auth = useAuthModule();
  const self = usePersonalInfoModule();
  /** Position of the tool in use; -1 for one that the bar doesn't have. */
  const activeItem = ref(PEN);
  /** Position of the tool whose styles are open; -1 while none is. */
  const hoverItem = ref(-1);
  const penStyle = reactive<Record<number, PenStyle>>({});

  function applyStyle(index: number): void {
    const style = DRAWING_TOOLS[index]?.style && penStyle[index];
    if (style) services.quorvoBoard?.setStyle(style);
  }

  async function clear(): Promise<void> {
    const title = t('c_whiteboardDeletedForeverMsg');
    if (await isConfirmed({ title, buttonRightDown: true, width: 460 }))
      services.quorvoBoard?.setType('clear');
  }

  function logUse({ value }: DrawingTool, index: number): void {
    const log = services.sensorsLogService;
    if (value === BoardTools.pen) log.sentLog('ADM01004_click_pencil');
    if (value !== BoardTools.line) return;
    const isArrow = Array.isArray(penStyle[index]?.type);
    log.sentLog(isArrow ? 'ADM01004_click_arrow' : 'ADM01004_click_straight');
  }

  function setType(index: number): void {
    const tool = DRAWING_TOOLS[index]!;
    if (tool.value === 'clear') {
      void clear();
      return;
    }
    services.quorvoBoard?.setType(tool.value);
    if (typeof tool.value === 'string') return;
    const isNew = activeItem.value !== index;
    if (tool.value === BoardTools.eraser && isNew && !self.selfIsStaff) {
      toast.info(boardText('ownDrawings'));
    }
    activeItem.value = index;
    applyStyle(index);
    logUse(tool, index);
  }

  function changeStyle(index: number, style: PenStyle): void {
    penStyle[index] = style;
    if (hoverItem.value === index) setType(index);
    else if (activeItem.value === index) applyStyle(index);
  }

  function handleToolChange(code: number): void {
    // The board has two selecting tools; the bar shows both as one.
    const value = code === BoardTools.select ? SELECT : code;
    activeItem.value = DRAWING_TOOLS.findIndex((tool) => tool.value === value);
    applyStyle(activeItem.value);
  }

  /** The tool in use holds again. */
  function useActiveTool(): void {
    const tool = DRAWING_TOOLS[activeItem.value];
    if (typeof tool?.value !== 'number') return;
    services.quorvoBoard?.setType(tool.value);
    applyStyle(activeItem.value);
  }
  watch(isDisabled, (isOff) => isOff || useActiveTool());
  followBoard(services, (service) => {
    useActiveTool();
    return [service.on('toolChange', handleToolChange)];
  });

  useUndoKey(
    () => !isDisabled() && auth.getOwnBoardAuth,
    () => services.quorvoBoard?.setType('undo'),
  );

  return { activeItem, hoverItem, penStyle, setType, changeStyle };
}
