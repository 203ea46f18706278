/*
 * Connects the bar of drawing tools with the board in both directions. A press goes through
 * `setType` to the board and then to `activeItem`; a change that the board reports comes back
 * through `handleToolChange`. Both set `activeItem` first and apply the style after it. When the
 * bar is enabled again or another board is followed, the tool in hand is told to the board once
 * more.
 */
import { watch } from 'vue';
import { useAuthModule, usePersonalInfoModule } from '@classroom/store';
import { BoardTools, followBoard, useToolChoice, useUndoKey, type DrawingTool } from '@foundation/board';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../../page';
import { boardText } from '../texts';

interface ClassTool extends DrawingTool {
  isStaffOnly?: boolean;
}

/**
 * Numbers are tools that stay in hand; strings act once and leave the tool as it is. `activeItem`,
 * `setType` and `penStyle` all speak of a tool by its index in this list.
 */
export const DRAWING_TOOLS: readonly ClassTool[] = [
  { value: BoardTools.clickAndSelect, text: 'c_clickSelect', icon: 'mouse' },
  { value: BoardTools.laser, text: 'c_laserPoint', icon: 'laser', isStaffOnly: true },
  { value: BoardTools.pen, text: 'c_paintBrush', icon: 'pen', style: 'weight,color' },
  { value: BoardTools.line, text: 'c_line', icon: 'line', style: 'type,weight,color' },
  { value: BoardTools.text, text: 'c_textBox', icon: 'text', style: 'font,color' },
  { value: BoardTools.eraser, text: 'c_erasser', icon: 'eraser' },
  { value: 'clear', text: 'c_boardDelete', icon: 'dustbin', isStaffOnly: true },
  { value: 'undo', text: 'c_undo', icon: 'undo' },
  { value: 'redo', text: 'c_redo', icon: 'redo' },
];

/** Which tool draws on the board, and how. `isDisabled`: no tool can be used now. */
export function useDrawingTools(isDisabled: () => boolean) {
  const { services } = useClassroom();
  const auth = useAuthModule();
  const self = usePersonalInfoModule();
  const { activeItem, hoverItem, penStyle, applyStyle, changeStyle } = useToolChoice(DRAWING_TOOLS, {
    setStyle: (style) => services.quorvoBoard?.setStyle(style),
    choose: setType,
  });

  async function clear(): Promise<void> {
    const title = t('c_whiteboardDeletedForeverMsg');
    // The board is looked up only after the answer, so the one that is there by then gets cleared.
    if (await isConfirmed({ title, buttonRightDown: true, width: 460 }))
      services.quorvoBoard?.setType('clear');
  }

  function logUse({ value }: DrawingTool, index: number): void {
    const log = services.sensorsLogService;
    if (value === BoardTools.pen) log.sentLog('ADM01004_click_pencil');
    if (value !== BoardTools.line) return;
    // A line style whose `type` is a list, such as [4, 2], counts as an arrow; anything else as a
    // straight line.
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
    // Has to be read before `activeItem` moves on, or each press would look like a repeated one
    // and the notice would never show.
    const isNew = activeItem.value !== index;
    if (tool.value === BoardTools.eraser && isNew && !self.selfIsStaff) {
      toast.info(boardText('ownDrawings'));
    }
    activeItem.value = index;
    applyStyle();
    logUse(tool, index);
  }

  function handleToolChange(code: number): void {
    // The board has two selecting tools; the bar shows both as one.
    const value = code === BoardTools.select ? BoardTools.clickAndSelect : code;
    // A tool that the bar doesn't have gives -1: nothing is marked, and `useActiveTool` has
    // nothing to restore.
    activeItem.value = DRAWING_TOOLS.findIndex((tool) => tool.value === value);
    applyStyle();
  }

  /** The tool in use holds again. */
  function useActiveTool(): void {
    const tool = DRAWING_TOOLS[activeItem.value];
    if (typeof tool?.value !== 'number') return;
    services.quorvoBoard?.setType(tool.value);
    applyStyle();
  }
  // Acts only when the bar is enabled again; the moment of disabling is passed over.
  watch(isDisabled, (isOff) => isOff || useActiveTool());
  followBoard(services, (service) => {
    // Comes before the listener is added, so the board gets the tool in hand before its own
    // reports are followed.
    useActiveTool();
    return [service.on('toolChange', handleToolChange)];
  });

  useUndoKey(
    () => !isDisabled() && auth.getOwnBoardAuth,
    () => services.quorvoBoard?.setType('undo'),
  );

  return { activeItem, hoverItem, penStyle, setType, changeStyle };
}
