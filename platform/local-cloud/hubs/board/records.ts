import type { StoredRecord, SyncRecord } from '../../../whiteboard/wire';
import { joinParts, withoutVoid } from './compaction';

/** One class's records in memory, without duplicates and with finished strokes merged. */
export class BoardRecords {
  private readonly records = new Map<number, StoredRecord>();
  private readonly known = new Set<string>();
  /** Parts of unfinished strokes, by element. */
  private readonly parts = new Map<string, StoredRecord[]>();
  private lastNumber = 0;
  private lastClock = 0;

  get last(): number {
    return this.lastNumber;
  }

  /** Logical clock for a new record: later than all known ones. */
  get nextClock(): number {
    return this.lastClock + 1;
  }

  /** Numbers the record. Returns undefined for a duplicate, as clients send after a lost answer. */
  add(record: SyncRecord, at: number, n = this.lastNumber + 1): StoredRecord | undefined {
    const key = record.seq.join(' ');
    if (this.known.has(key)) return undefined;
    this.known.add(key);
    this.lastNumber = n;
    this.lastClock = Math.max(this.lastClock, record.value.clock);
    const stored = { ...record, n, at };
    this.keep(stored);
    return stored;
  }

  /** Records after number `after`; from 0 without those that later ones have overwritten. */
  read(after: number): StoredRecord[] {
    const all = [...this.records.values()];
    return after > 0 ? all.filter(({ n }) => n > after) : withoutVoid(all);
  }

  private keep(record: StoredRecord): void {
    this.records.set(record.n, record);
    const [action] = record.value.actions;
    if (action.action !== 2) return;
    const parts = this.parts.get(action.el) ?? [];
    parts.push(record);
    this.parts.set(action.el, parts);
    if (!action.end) return;
    this.parts.delete(action.el);
    for (const { n } of parts) this.records.delete(n);
    this.records.set(record.n, joinParts(parts));
  }
}
