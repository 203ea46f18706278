import { GRID, type Point } from '../wire';

const REST_MS = 1500;

/** Red dots where members point; each goes out when its pointer rests. */
export class LaserDots {
  private readonly dots = new Map<string, { dot: HTMLElement; timer: ReturnType<typeof setTimeout> }>();

  constructor(private readonly layer: HTMLElement) {}

  show(member: string, { x, y }: Point): void {
    let entry = this.dots.get(member);
    if (!entry) {
      const dot = document.createElement('div');
      dot.style.cssText =
        'position:absolute;width:12px;height:12px;margin:-6px;border-radius:50%;background:#ff3b30;' +
        'box-shadow:0 0 8px 3px rgba(255,59,48,.6);transition:left .1s linear,top .1s linear';
      this.layer.append(dot);
      entry = { dot, timer: setTimeout(() => {}) };
      this.dots.set(member, entry);
    }
    clearTimeout(entry.timer);
    entry.dot.style.left = `${(x / GRID) * 100}%`;
    entry.dot.style.top = `${(y / GRID) * 100}%`;
    entry.timer = setTimeout(() => this.remove(member), REST_MS);
  }

  destroy(): void {
    for (const member of [...this.dots.keys()]) this.remove(member);
  }

  private remove(member: string): void {
    const entry = this.dots.get(member);
    clearTimeout(entry?.timer);
    entry?.dot.remove();
    this.dots.delete(member);
  }
}
