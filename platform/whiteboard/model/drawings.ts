import { covers, fileOf, isLater, splitElementId, type SeenElements, type Stamp } from '../wire';
import type { BoardElement, Overrides } from './elements';

interface Drawing {
  /** By time of creation, the same order at all members. */
  elements: BoardElement[];
  /** Kept, because an element that a clearing covers may arrive after it. */
  clearings: { seen: SeenElements; stamp: Stamp }[];
}

/** The elements of all boards. Changes to elements that have not arrived yet are kept for them. */
export class Drawings {
  private readonly boards = new Map<string, Drawing>();
  private readonly known = new Map<string, BoardElement>();
  private readonly awaited = new Map<string, Overrides>();
  /** Highest element number of each instance. */
  private readonly highest = new Map<string, number>();
  /** Last deletion of each file; earlier elements stay deleted when the file is added again. */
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

  /** Returns false for duplicates and for elements of a deleted file. */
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

  /** The change with the later stamp wins, whatever the order of arrival. Returns the changed elements. */
  setHidden(ids: string[], hidden: boolean, stamp: Stamp): BoardElement[] {
    return ids.flatMap((id) => {
      const element = this.known.get(id);
      if (!element) hide(this.overridesOf(id), hidden, stamp);
      return element && hide(element, hidden, stamp) ? [element] : [];
    });
  }

  overridesOf(id: string): Overrides {
    const overrides = this.known.get(id) ?? this.awaited.get(id) ?? {};
    if (!this.known.has(id)) this.awaited.set(id, overrides);
    return overrides;
  }

  clear(boardId: string, seen: SeenElements, stamp: Stamp): BoardElement[] {
    const drawing = this.drawingOf(boardId);
    drawing.clearings.push({ seen, stamp });
    return drawing.elements.filter((element) => covers(seen, element.id) && hide(element, true, stamp));
  }

  /** Covers these elements, but none that others are adding at the same time. */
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

  /** Takes an element away as if it had never arrived; what was done to it counts if it arrives again. */
  drop(id: string): BoardElement | undefined {
    const element = this.known.get(id);
    if (!element) return undefined;
    const { hidden, hiddenChanged, box, boxChanged } = element;
    this.forget(this.drawingOf(element.boardId), [element]);
    this.awaited.set(id, {
      ...(hiddenChanged && { hidden, hiddenChanged }),
      ...(boxChanged && { box, boxChanged }),
    });
    return element;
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

function hide(overrides: Overrides, hidden: boolean, stamp: Stamp): boolean {
  if (!isLater(stamp, overrides.hiddenChanged)) return false;
  overrides.hiddenChanged = stamp;
  const changed = (overrides.hidden ?? false) !== hidden;
  overrides.hidden = hidden;
  return changed;
}
