import { covers, fileOf, isLater, splitElementId, type SeenElements, type Stamp } from '../wire';
import type { BoardElement, Fate } from './elements';

interface Drawing {
  /** In the order in which they were begun, the same for every member. */
  elements: BoardElement[];
  /** What their senders had seen stays hidden even when it arrives later. */
  clearings: { seen: SeenElements; stamp: Stamp }[];
}

/** The elements of all boards. What is said of one that is still on its way waits for it. */
export class Drawings {
  private readonly boards = new Map<string, Drawing>();
  private readonly known = new Map<string, BoardElement>();
  private readonly awaited = new Map<string, Fate>();
  /** Highest element number of each instance. */
  private readonly highest = new Map<string, number>();
  /** Last deletion of each file: what was drawn before stays away, also when the file comes back. */
  private readonly deletions = new Map<string, Stamp>();

  on(boardId: string): readonly BoardElement[] {
    return this.boards.get(boardId)?.elements ?? [];
  }

  visible(boardId: string): BoardElement[] {
    return this.on(boardId).filter(({ hidden }) => !hidden);
  }

  find(id: string): BoardElement | undefined {
    return this.known.get(id);
  }

  /** Answers whether it stands on its board now. */
  insert(element: BoardElement): boolean {
    const deletion = this.deletions.get(fileOf(element.boardId));
    if (this.known.has(element.id) || (deletion && isLater(deletion, element.created))) return false;
    Object.assign(element, this.awaited.get(element.id));
    this.awaited.delete(element.id);
    const drawing = this.drawingOf(element.boardId);
    let index = drawing.elements.length;
    while (index > 0 && isLater(drawing.elements[index - 1]!.created, element.created)) index -= 1;
    drawing.elements.splice(index, 0, element);
    this.known.set(element.id, element);
    for (const { seen, stamp } of drawing.clearings) {
      if (covers(seen, element.id)) hide(element, true, stamp);
    }
    const { instance, number } = splitElementId(element.id);
    this.highest.set(instance, Math.max(this.highest.get(instance) ?? 0, number));
    return true;
  }

  /** Hides or brings back; of two changes the later wins, whenever it arrives. Answers who changed. */
  setHidden(ids: string[], hidden: boolean, stamp: Stamp): BoardElement[] {
    return ids.flatMap((id) => {
      const element = this.known.get(id);
      if (!element) hide(this.fateOf(id), hidden, stamp);
      return element && hide(element, hidden, stamp) ? [element] : [];
    });
  }

  fateOf(id: string): Fate {
    const fate = this.known.get(id) ?? this.awaited.get(id) ?? {};
    if (!this.known.has(id)) this.awaited.set(id, fate);
    return fate;
  }

  clear(boardId: string, seen: SeenElements, stamp: Stamp): BoardElement[] {
    const drawing = this.drawingOf(boardId);
    drawing.clearings.push({ seen, stamp });
    return drawing.elements.filter((element) => covers(seen, element.id) && hide(element, true, stamp));
  }

  /** What covers these elements and nothing that others draw at this moment. */
  seenOf(elements: BoardElement[]): SeenElements {
    const instances = new Set(elements.map(({ id }) => splitElementId(id).instance));
    return Object.fromEntries([...instances].map((instance) => [instance, this.highest.get(instance)!]));
  }

  deleteFile(fid: string, stamp: Stamp): void {
    if (!isLater(stamp, this.deletions.get(fid))) return;
    this.deletions.set(fid, stamp);
    for (const [boardId, drawing] of this.boards) {
      if (fileOf(boardId) === fid) {
        this.forget(
          drawing,
          drawing.elements.filter(({ created }) => isLater(stamp, created)),
        );
      }
    }
  }

  deleteBoard(boardId: string): void {
    this.forget(this.drawingOf(boardId), this.on(boardId));
  }

  private forget(drawing: Drawing, elements: readonly BoardElement[]): void {
    for (const { id } of elements) this.known.delete(id);
    drawing.elements = drawing.elements.filter(({ id }) => this.known.has(id));
  }

  private drawingOf(boardId: string): Drawing {
    const drawing = this.boards.get(boardId) ?? { elements: [], clearings: [] };
    this.boards.set(boardId, drawing);
    return drawing;
  }
}

function hide(fate: Fate, hidden: boolean, stamp: Stamp): boolean {
  if (!isLater(stamp, fate.hiddenChanged)) return false;
  fate.hiddenChanged = stamp;
  const changed = (fate.hidden ?? false) !== hidden;
  fate.hidden = hidden;
  return changed;
}
