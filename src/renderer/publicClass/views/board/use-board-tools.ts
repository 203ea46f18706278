/*
 * Keeps the chosen drawing tool, its style and the page's scale in step with the live's board. A
 * choice is stored as an index into the tool list, and apply carries it over to the board, again
 * whenever a board has finished its start. Enlarging a page sets the tool aside so that the
 * pointer can move the page; back at the smallest scale the last tool returns. The board may be
 * absent at any moment, so calls to it are guarded.
 */
import { computed, onScopeDispose, watch } from 'vue';
import {
  BoardTools,
  chooseTool,
  setPenStyle,
  useToolChoice,
  useUndoKey,
  type DrawingTool,
} from '@foundation/board';
import { PEN_CHOICES, type PenChoices } from '@foundation/board/pen-style';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { boardText } from './texts';

/**
 * Positions matter: activeItem and choose work with the index. Entries with a number stay chosen,
 * while those with a word act once.
 */
export const BOARD_TOOLS: readonly DrawingTool[] = [
  { value: BoardTools.clickAndSelect, text: 'l_clickAndSelect', icon: 'mouse' },
  { value: BoardTools.laser, text: 'l_laserPointer', icon: 'laser' },
  { value: BoardTools.pen, text: 'l_paintBrush', icon: 'pen', style: 'weight,color' },
  { value: BoardTools.line, text: 'l_line', icon: 'line', style: 'type,weight,color' },
  { value: BoardTools.rectangle, text: 'l_box', icon: 'rect', style: 'weight,color' },
  { value: BoardTools.oval, text: 'l_ellipse', icon: 'oval', style: 'weight,color' },
  { value: BoardTools.text, text: 'l_textBox', icon: 'text', style: 'font,color' },
  { value: BoardTools.eraser, text: 'l_erasser', icon: 'eraser' },
  { value: 'undo', text: 'l_undo', icon: 'undo' },
  { value: 'redo', text: 'l_redo', icon: 'redo' },
  { value: 'clear', text: 'l_clear', icon: 'dustbin' },
];

const { options, first } = PEN_CHOICES;
const SIZES = ['Small', 'Middle', 'Big'] as const;
/**
 * Names go by position, so more than three values would leave the rest unnamed.
 */
const sized = (...values: number[]) => values.map((value, index) => ({ value, name: SIZES[index]! }));
/** The live's board is dark, and its viewers often hold a phone. */
export const LIVE_PEN_CHOICES: PenChoices = {
  options: {
    color: options.color,
    weight: sized(20, 40, 60),
    type: options.type.slice(0, 2),
    font: sized(320, 640, 1280),
  },
  first: { ...first, weight: 40 },
};

/**
 * In percent: ten steps lead from 100 to 300.
 */
const SCALES = { least: 100, most: 300, step: 20 };

/** Which tool draws on the live's board, and how. */
export function useBoardTools() {
  const { board, sensorsLogService } = usePublicClass().services;
  const { activeItem, hoverItem, penStyle, applyStyle, changeStyle } = useToolChoice(BOARD_TOOLS, {
    setStyle: (style) => void (board.board && setPenStyle(board.board, style)),
    choose,
  });
  // Zooming leaves this untouched, which is how the tool from before can be found again.
  let lastItem = activeItem.value;
  const scale = computed(() => board.shown.scale);
  const isSmallest = computed(() => scale.value <= SCALES.least);

  function apply(): void {
    const tool = BOARD_TOOLS[activeItem.value];
    if (!board.board) return;
    // Index -1 finds no tool, and the board gets the zoom tool instead.
    chooseTool(board.board, tool ? (tool.value as number) : BoardTools.zoom);
    applyStyle();
  }
  // Serves a board that is there already; the listener below serves one that starts later.
  apply();
  onScopeDispose(board.on('boardInitFinished', apply));

  async function choose(index: number): Promise<void> {
    const { value } = BOARD_TOOLS[index]!;
    // Noted before the question is asked, to be compared with the page that is shown after the
    // answer.
    const page = board.board?.getCurrentBoard();
    if (value === 'clear' && !(await isConfirmed({ title: t('l_clearWhiteboard') }))) return;
    // A colleague may have turned to another page while the teacher was asked, or show this one.
    const isSame = page === board.board?.getCurrentBoard() && board.board?.isDrawEnable();
    if (value === 'clear' && !isSame) {
      toast.warning(boardText('notCleared'));
      return;
    }
    sensorsLogService.click('画笔');
    // Undo, redo and clear leave activeItem as it is, so drawing goes on with the same tool.
    if (typeof value === 'number') {
      activeItem.value = lastItem = index;
      apply();
    } else if (board.board) chooseTool(board.board, value);
  }

  useUndoKey(
    () => Boolean(board.board?.isDrawEnable()),
    () => chooseTool(board.board!, 'undo'),
  );

  /** An enlarged page can be moved with the pointer. */
  function zoom(by: 1 | -1): void {
    const wanted = scale.value + by * SCALES.step;
    // At 300 a step up asks for 320 and stays at 300; at 100 a step down asks for 80 and stays at
    // 100.
    board.setScale(Math.min(SCALES.most, Math.max(SCALES.least, wanted)));
    if (isSmallest.value) return;
    activeItem.value = -1;
    apply();
  }
  /** A whole page is drawn on again, whether it was turned to, or made smaller by a colleague. */
  watch(isSmallest, (isWhole) => {
    // An index of 0 or more means that a tool was picked while the page was enlarged, and that
    // choice stays.
    if (!isWhole || activeItem.value >= 0) return;
    activeItem.value = lastItem;
    apply();
  });

  return {
    activeItem,
    hoverItem,
    penStyle,
    scale,
    isSmallest,
    isLargest: computed(() => scale.value >= SCALES.most),
    choose,
    changeStyle,
    zoom,
  };
}
