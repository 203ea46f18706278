/** A tile that scrolls by keeps its picture; one that stays away this long does not need it. */
const UNSEEN_AFTER_MS = 3000;

/** Tells which pictures nobody can see, so that they need not travel. */
export class Attention {
  private readonly seen = new Map<Element, boolean>();
  private readonly timers = new Map<Element, ReturnType<typeof setTimeout>>();
  private readonly observer: IntersectionObserver;
  /**
   * An arrow function held in a field, so that destroy can remove the very listener that was
   * added. Hiding or showing the page judges every followed element anew.
   */
  private readonly visibility = () => this.seen.forEach((_seen, element) => this.judge(element));

  constructor(private readonly changed: (element: Element, seen: boolean) => void) {
    this.observer = new IntersectionObserver((entries) => {
      for (const { target, isIntersecting } of entries) {
        this.seen.set(target, isIntersecting);
        this.judge(target);
      }
    });
    document.addEventListener('visibilitychange', this.visibility);
  }

  follow(element: Element): void {
    // Counts as seen until the observer has reported, so a new element is not held back in its
    // first moments.
    this.seen.set(element, true);
    this.observer.observe(element);
    this.judge(element);
  }

  forget(element: Element): void {
    this.observer.unobserve(element);
    this.seen.delete(element);
    clearTimeout(this.timers.get(element));
    this.timers.delete(element);
  }

  destroy(): void {
    this.observer.disconnect();
    this.timers.forEach((timer) => clearTimeout(timer));
    document.removeEventListener('visibilitychange', this.visibility);
  }

  private judge(element: Element): void {
    // Stops the countdown that an earlier judgement began: an element hidden at 0 ms and back at
    // 2,000 ms is reported as seen again, with no unseen report in between.
    clearTimeout(this.timers.get(element));
    // In a hidden page even an element within the viewport counts as unseen.
    if (this.seen.get(element) && !document.hidden) this.changed(element, true);
    else
      this.timers.set(
        element,
        setTimeout(() => this.changed(element, false), UNSEEN_AFTER_MS),
      );
  }
}
