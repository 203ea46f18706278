import type { SyncRecord } from '../wire';

interface Heard {
  owner: string;
  instance: string;
  /** Sequence numbers of its records, and those that the history has not returned. */
  numbers: number[];
  lacking: Set<number>;
  /** `performance.now()` of the last one. */
  at: number;
}

/** An element that its owner has told the others of and never stored. */
interface LostElement extends Pick<Heard, 'instance' | 'numbers'> {
  id: string;
  /** The history has the beginning of the stroke. */
  isPartlySaved: boolean;
}

/** Usual time in which a record reaches the history, also over a slow line. */
const SAVING_MS = 8000;

const elementOf = ({ value: { actions } }: SyncRecord): string | undefined => {
  const [action] = actions;
  return action.action <= 5 && 'el' in action ? action.el : undefined;
};

/** Elements of others that the history doesn't have yet. A crash of their owner may leave them so for good. */
export class UnsavedElements {
  private readonly elements = new Map<string, Heard>();
  /** When each member left. */
  private readonly departures = new Map<string, number>();

  hear(record: SyncRecord): void {
    const id = elementOf(record);
    if (!id) return;
    const [instance, number] = record.seq;
    const owner = record.value.operator;
    const element = this.elements.get(id) ?? { owner, instance, numbers: [], lacking: new Set(), at: 0 };
    element.numbers.push(number);
    element.lacking.add(number);
    element.at = performance.now();
    this.elements.set(id, element);
  }

  /** The history has returned this record. */
  save(record: SyncRecord): void {
    const id = elementOf(record) ?? '';
    const [action] = record.value.actions;
    const isUnfinished = action.action === 2 && !action.whole;
    if (isUnfinished) this.elements.get(id)?.lacking.delete(record.seq[1]);
    else this.elements.delete(id);
  }

  leave(userId: string): void {
    this.departures.set(userId, performance.now());
  }

  /** Call it after each read of the history: what those who left some time ago have not stored, once. */
  takeLost(): LostElement[] {
    const now = performance.now();
    return [...this.departures].flatMap(([userId, leftAt]) => {
      if (now - leftAt < SAVING_MS) return [];
      this.departures.delete(userId);
      // Later elements are of a member who is back.
      const lost = [...this.elements].filter(
        ([, { owner, lacking, at }]) => owner === userId && lacking.size > 0 && at <= leftAt,
      );
      return lost.map(([id, { instance, numbers, lacking }]) => {
        this.elements.delete(id);
        return { id, instance, numbers, isPartlySaved: lacking.size < numbers.length };
      });
    });
  }
}
