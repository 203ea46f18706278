/*
 * Shows one dot per member and lets it expire. Each call of show moves the dot and restarts its
 * countdown; after REST_MS it gets the class "gone", and FADE_MS later its element and map entry
 * are removed. Both waits use the entry's one timer field, so a single clearTimeout stops
 * whichever is pending.
 */
import { GRID, type Point } from '../wire';

const REST_MS = 1500;
const FADE_MS = 300;

/** Laser pointers of all members; each disappears when it has not moved for a while. */
export class LaserDots {
  private readonly dots = new Map<string, { dot: HTMLElement; timer?: ReturnType<typeof setTimeout> }>();

  constructor(private readonly layer: HTMLElement) {}

  show(member: string, { x, y }: Point): void {
    const entry = this.dots.get(member) ?? { dot: document.createElement('div') };
    this.dots.set(member, entry);
    clearTimeout(entry.timer);
    // Also drops "gone", so a dot that moves while fading is fully shown again.
    entry.dot.className = 'laser';
    // Percentages keep the place when the layer changes size: x = GRID / 4 gives 25%.
    entry.dot.style.left = `${(x / GRID) * 100}%`;
    entry.dot.style.top = `${(y / GRID) * 100}%`;
    if (!entry.dot.isConnected) this.layer.append(entry.dot);
    entry.timer = setTimeout(() => {
      entry.dot.classList.add('gone');
      entry.timer = setTimeout(() => this.remove(member), FADE_MS);
    }, REST_MS);
  }

  clear(): void {
    for (const member of [...this.dots.keys()]) this.remove(member);
  }

  private remove(member: string): void {
    const entry = this.dots.get(member);
    clearTimeout(entry?.timer);
    entry?.dot.remove();
    this.dots.delete(member);
  }
}
