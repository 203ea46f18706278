/** A phone that wakes up, or a page that is loaded anew, is no other viewer. */
const SAME_VISIT_MS = 60_000;

/** Members who left a moment ago, so that nobody counts twice by coming and going. */
export class Visits {
  private readonly left = new Map<string, number>();

  end(key: string, now = performance.now()): void {
    this.left.delete(key);
    this.left.set(key, now);
    for (const [other, at] of this.left) {
      if (now - at < SAME_VISIT_MS) break;
      this.left.delete(other);
    }
  }

  goesOn(key: string, now = performance.now()): boolean {
    return now - (this.left.get(key) ?? -Infinity) < SAME_VISIT_MS;
  }
}
