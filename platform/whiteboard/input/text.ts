import { GRID, type Point } from '../wire';
import { toPixels } from '../draw/paint';
import { TEXT_FONT } from '../draw/style';
import { TEXT_LINE_HEIGHT, toGrid } from '../model/elements';
import { addition } from '../sync/undo';
import type { PointerStep, Tool, ToolHost } from './tool';

const LONGEST_TEXT = 1000;

/** A click opens a text box; leaving it puts the text on the board. */
export class TextTool implements Tool {
  private box?: HTMLTextAreaElement;
  private at: Point = { x: 0, y: 0 };
  private style = { size: 0, color: '' };

  constructor(private readonly host: ToolHost) {}

  down({ x, y, event }: PointerStep): void {
    // Otherwise the click would take the focus from the new text box.
    event.preventDefault();
    if (this.box) return this.leave();
    const { size, color } = (this.style = { ...this.host.text });
    const lineHeight = size * TEXT_LINE_HEIGHT;
    this.at = {
      x: toGrid(Math.min(x, GRID - size)),
      y: toGrid(Math.min(y - lineHeight / 2, GRID - lineHeight)),
    };
    const box = document.createElement('textarea');
    box.className = 'text';
    box.maxLength = LONGEST_TEXT;
    box.spellcheck = false;
    Object.assign(box.style, {
      left: `${(this.at.x / GRID) * 100}%`,
      top: `${(this.at.y / GRID) * 100}%`,
      maxWidth: `${(1 - this.at.x / GRID) * 99}%`,
      fontSize: `${(size / GRID) * 100}cqh`,
      color,
    });
    box.addEventListener('keydown', (key) => {
      // Typing must not trigger the page's keyboard shortcuts.
      key.stopPropagation();
      if (key.key === 'Escape' && !key.isComposing) this.leave();
    });
    box.addEventListener('blur', () => this.leave());
    this.host.surface.tools.append(box);
    this.box = box;
    box.focus();
  }

  leave(): void {
    const { box } = this;
    if (!box) return;
    this.box = undefined;
    const text = box.value.trim() ? asShown(box).trimEnd() : '';
    box.remove();
    if (!text) return;
    const id = this.host.newElementId();
    const { size, color } = this.style;
    this.host.act({ action: 4, el: id, at: this.at, w: this.widthOf(text), text, size, c: color });
    this.host.remember(addition([id]));
  }

  private widthOf(text: string): number {
    const { clientWidth: width, clientHeight: height } = this.host.surface.frame;
    const context = document.createElement('canvas').getContext('2d')!;
    context.font = `${toPixels(this.style.size, { width, height })}px ${TEXT_FONT}`;
    const widest = Math.max(...text.split('\n').map((line) => context.measureText(line).width));
    return Math.ceil((widest / Math.max(1, width)) * GRID);
  }
}

/** The text with the box's soft line breaks turned into real ones. */
function asShown(box: HTMLTextAreaElement): string {
  const copy = document.createElement('div');
  copy.className = box.className;
  copy.style.cssText = box.style.cssText;
  copy.style.width = getComputedStyle(box).width;
  copy.textContent = box.value;
  box.after(copy);
  const letters = document.createRange();
  let shown = '';
  let line = -Infinity;
  let index = 0;
  for (const letter of box.value) {
    letters.setStart(copy.firstChild!, index);
    letters.setEnd(copy.firstChild!, (index += letter.length));
    const { top, height } = letters.getBoundingClientRect();
    const isNextLine = height > 0 && top > line + height / 2;
    if (isNextLine && shown && !shown.endsWith('\n')) shown += '\n';
    if (isNextLine) line = top;
    shown += letter;
  }
  copy.remove();
  return shown;
}
