import { DropTarget, PointerPlace } from './board-tiles';
import { bringHome } from './tiles';

const MAXIMUM_TILES = 6;

/** Whose tile was dragged out of the strip. */
class VideoDragStore {
  private userIds = new Set<string>();

  get size(): number {
    return this.userIds.size;
  }

  contains(userId: string): boolean {
    return this.userIds.has(userId);
  }

  /** An empty list changes nothing. */
  replaceAll(userIds: readonly string[]): void {
    if (userIds.length > 0) this.userIds = new Set(userIds);
  }

  /** What a drag from one place to the other means, and remembers where the tile is now. */
  classify(
    userId: string,
    down: PointerPlace = PointerPlace.inside,
    up: PointerPlace = PointerPlace.inside,
  ): DropTarget {
    if (up === PointerPlace.inside) {
      this.userIds.delete(userId);
      return down === up ? DropTarget.insideNormalDrag : DropTarget.toPlatform;
    }
    if (down === up) return DropTarget.outsideNormalDrag;
    if (this.size >= MAXIMUM_TILES) return DropTarget.overflow;
    this.userIds.add(userId);
    return DropTarget.toBoard;
  }

  remove(userId: string): void {
    this.userIds.delete(userId);
  }

  /** The tile of one member, or all tiles, go back into the strip. */
  async restore({ userId = '', isResetAll = false, needBackToShadow = false }): Promise<void> {
    const returning = isResetAll ? [...this.userIds] : [userId];
    for (const id of returning) this.userIds.delete(id);
    await Promise.all(returning.map((id) => bringHome(id, isResetAll || needBackToShadow)));
  }
}

export const videoDragStore = new VideoDragStore();
