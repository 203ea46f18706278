import { isWatching } from './world/studio-model';
import type { World } from './world/world';

/** A phone that wakes up, or a page that is loaded anew, is no other viewer. */
const SAME_VISIT_MS = 60_000;

/** Viewers of a live who left a moment ago, so that nobody counts twice by coming and going. */
export class Visits {
  private readonly left = new Map<string, number>();

  /** Whoever watched when the server ended is cut off, and comes back. */
  constructor({ data }: World) {
    for (const { group_id, studio } of Object.values(data.lives)) {
      const watching = Object.values(studio?.viewers ?? {}).filter(isWatching);
      for (const { user_id } of watching) this.end(`${group_id} ${user_id}`);
    }
  }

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
