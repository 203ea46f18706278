import { GRID, type Point } from '../wire';
import { toPixels } from '../draw/paint';
import { TEXT_FONT } from '../draw/style';
import { TEXT_LINE_HEIGHT, toGrid } from '../model/elements';
import { addition } from '../sync/undo';
import { shownText } from './shown-text';
import type { PointerStep, Tool, ToolHost } from './tool';

/** A full board in the smallest letters; its record still travels as one message. */
const LONGEST_TEXT = 3000;

/** A click opens a text box; leaving it puts the text on the board. */
export class TextTool implements Tool {
  private box?: HTMLTextAreaElement;
  private clicked: Point = { x: 0, y: 0 };
  private at: Point = { x: 0, y: 0 };
  /** Of the letters: smaller than chosen if the board has no room for them. */
  private size = 0;
  private style = { size: 0, color: '' };

  constructor(private readonly host: ToolHost) {}

  down({ x, y, event }: PointerStep): void {
    // Otherwise the click would take the focus from the new text box.
    event.preventDefault();
    if (this.box) return this.leave();
    this.style = { ...this.host.text };
    this.clicked = { x, y };
    const box = document.createElement('textarea');
    box.className = 'text';
    box.maxLength = LONGEST_TEXT;
    box.spellcheck = false;
    box.style.color = this.style.color;
    box.addEventListener('keydown', (key) => {
      // Typing must not trigger the page's keyboard shortcuts.
      key.stopPropagation();
      if (key.key === 'Escape' && !key.isComposing) this.leave();
    });
    box.addEventListener('input', () => this.fit(box));
    box.addEventListener('blur', () => this.leave());
    this.host.surface.tools.append(box);
    this.box = box;
    this.fit(box);
    box.focus();
  }

  leave(): void {
    const { box, size } = this;
    if (!box) return;
    this.box = undefined;
    const zoom = GRID / this.host.surface.shownPart().w;
    const text = box.value.trim() ? shownText(box, (written) => this.measure(written) * zoom).trimEnd() : '';
    box.remove();
    if (!text) return;
    const id = this.host.newElementId();
    const widest = Math.max(...text.split('\n').map((line) => this.measure(line)));
    const w = Math.ceil((widest / Math.max(1, this.host.surface.frame.clientWidth)) * GRID);
    this.host.act({ action: 4, el: id, at: this.at, w, text, size, c: this.style.color });
    this.host.remember(addition([id]));
  }

  /**
   * Keeps all lines on the shown part of the board. They are wrapped at its right edge; at its lower edge the text
   * moves up, then it becomes wider, and only what has no room even so becomes smaller.
   */
  private fit(box: HTMLTextAreaElement): void {
    const { surface } = this.host;
    const shown = surface.shownPart();
    const right = shown.x + shown.w;
    const heightAt = (left: number, size: number) => {
      box.style.left = `${(left / GRID) * 100}%`;
      box.style.maxWidth = `${((right - left) / GRID) * 99}%`;
      box.style.fontSize = `${(size / GRID) * 100}cqh`;
      return surface.pixelsToGrid(box.getBoundingClientRect().height);
    };
    const fits = (left: number, size: number) => heightAt(left, size) <= shown.h;
    const size = largest(1, this.style.size, (tried) => fits(shown.x, tried));
    const wanted = Math.max(shown.x, Math.min(this.clicked.x, right - size));
    const x = largest(shown.x, wanted, (tried) => fits(tried, size));
    const height = heightAt(x, size);

    const top = this.clicked.y - (size * TEXT_LINE_HEIGHT) / 2;
    const y = Math.max(shown.y, Math.min(top, shown.y + shown.h - height));
    this.size = size;
    this.at = { x: toGrid(x), y: toGrid(y) };
    box.style.left = `${(this.at.x / GRID) * 100}%`;
    box.style.top = `${(this.at.y / GRID) * 100}%`;
  }

  /** Width in pixels on a board that isn't zoomed. */
  private measure(text: string): number {
    const { clientWidth: width, clientHeight: height } = this.host.surface.frame;
    const context = document.createElement('canvas').getContext('2d')!;
    context.font = `${toPixels(this.size, { width, height })}px ${TEXT_FONT}`;
    return context.measureText(text).width;
  }
}

/** The largest number with enough room; all smaller ones have it, too. */
function largest(least: number, most: number, hasRoom: (tried: number) => boolean): number {
  if (hasRoom(most)) return most;
  while (most - least > 1) {
    const middle = Math.floor((least + most) / 2);
    if (hasRoom(middle)) least = middle;
    else most = middle;
  }
  return least;
}
