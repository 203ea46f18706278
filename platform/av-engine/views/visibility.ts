/** Delay before a hidden view counts as hidden, so that scrolling past it changes nothing. */
const UNSEEN_AFTER_MS = 3000;
/** Widths are rounded up to these steps, so that resizing a window renews few subscriptions. */
const WIDTH_STEP = 80;

/** Tracks which views are visible, and how wide, so that no larger pictures are sent. */
export class ViewVisibility {
  private readonly seen = new Map<HTMLElement, boolean>();
  private readonly timers = new Map<HTMLElement, ReturnType<typeof setTimeout>>();
  private readonly sight: IntersectionObserver;
  private readonly size: ResizeObserver;
  private readonly visibility = () => this.seen.forEach((_seen, element) => this.judge(element));

  constructor(private readonly changed: (element: HTMLElement, seen: boolean, width: number) => void) {
    this.sight = new IntersectionObserver((entries) => {
      for (const { target, isIntersecting } of entries) this.notice(target, isIntersecting);
    });
    this.size = new ResizeObserver((entries) => {
      for (const { target } of entries) this.notice(target);
    });
    document.addEventListener('visibilitychange', this.visibility);
  }

  follow(element: HTMLElement): void {
    this.seen.set(element, true);
    this.sight.observe(element);
    this.size.observe(element);
    this.judge(element);
  }

  forget(element: HTMLElement): void {
    this.sight.unobserve(element);
    this.size.unobserve(element);
    this.seen.delete(element);
    clearTimeout(this.timers.get(element));
    this.timers.delete(element);
  }

  destroy(): void {
    this.sight.disconnect();
    this.size.disconnect();
    this.timers.forEach((timer) => clearTimeout(timer));
    document.removeEventListener('visibilitychange', this.visibility);
  }

  private notice(element: Element, isSeen?: boolean): void {
    if (!(element instanceof HTMLElement) || !this.seen.has(element)) return;
    if (isSeen !== undefined) this.seen.set(element, isSeen);
    this.judge(element);
  }

  private judge(element: HTMLElement): void {
    clearTimeout(this.timers.get(element));
    if (this.seen.get(element) && !document.hidden) this.changed(element, true, shownWidth(element));
    else
      this.timers.set(
        element,
        setTimeout(() => this.changed(element, false, 0), UNSEEN_AFTER_MS),
      );
  }
}

/** Device pixels of the whole 16:9 picture, including what a filled view cuts off. 0: not laid out. */
export function shownWidth(element: HTMLElement): number {
  const { clientWidth, clientHeight } = element;
  const width = Math.max(clientWidth, (clientHeight * 16) / 9) * devicePixelRatio;
  return Math.ceil(width / WIDTH_STEP) * WIDTH_STEP;
}
