import { GRID, type Point } from '../wire';
import { TEXT_LINE_HEIGHT, toGrid } from '../model/elements';
import { TEXT_FONT, toPixels } from '../draw/paint';
import type { PointerStep, Tool, ToolHost } from './tool';

const LONGEST_TEXT = 1000;

/** A click opens a text box; leaving it puts the text on the board. */
export class TextTool implements Tool {
  private box?: HTMLTextAreaElement;
  private at: Point = { x: 0, y: 0 };

  constructor(private readonly host: ToolHost) {}

  down({ x, y, event }: PointerStep): void {
    // The click would take the focus away from the new box again.
    event.preventDefault();
    if (this.box) return this.leave();
    const { size, color } = this.host.text;
    this.at = { x: toGrid(x), y: toGrid(Math.max(0, y - (size * TEXT_LINE_HEIGHT) / 2)) };
    const { clientWidth: width, clientHeight: height } = this.host.surface.frame;
    const box = document.createElement('textarea');
    box.maxLength = LONGEST_TEXT;
    box.spellcheck = false;
    const pixels = toPixels(size, { width, height });
    Object.assign(box.style, {
      position: 'absolute',
      left: `${(this.at.x / GRID) * 100}%`,
      top: `${(this.at.y / GRID) * 100}%`,
      width: `${(1 - this.at.x / GRID) * 100}%`,
      height: `${(1 - this.at.y / GRID) * 100}%`,
      font: `${pixels}px/${TEXT_LINE_HEIGHT} ${TEXT_FONT}`,
      color,
      caretColor: color,
      background: 'transparent',
      border: 'none',
      outline: 'none',
      padding: '0',
      margin: '0',
      resize: 'none',
      overflow: 'hidden',
      whiteSpace: 'pre',
      pointerEvents: 'auto',
    });
    box.addEventListener('pointerdown', (inside) => inside.stopPropagation());
    box.addEventListener('keydown', (key) => {
      key.stopPropagation();
      if (key.key === 'Escape') this.leave();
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
    box.remove();
    const text = box.value.trimEnd().slice(0, LONGEST_TEXT);
    if (!text.trim()) return;
    const id = this.host.newElementId();
    const { size, color } = this.host.text;
    this.host.act({ action: 4, el: id, at: this.at, text, size, c: color });
    this.host.remember({ back: [{ action: 7, els: [id] }], again: [{ action: 8, els: [id] }] });
  }
}
