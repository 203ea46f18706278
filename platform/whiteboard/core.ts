import type { BoardAction, SyncRecord, SyncValue } from './wire';
import { apply, applyValue, NotYetKnown, type Change } from './model/apply';
import { BoardState, elementId, splitElementId } from './model/state';
import type { Undoable } from './input/tool';
import { History, type HistoryAccess } from './sync/history';
import { Inbox } from './sync/inbox';

/** Between reading the history and hearing the room's messages something may have passed. */
const SECOND_READ_MS = 2000;
/** Keeps each record well below what one message may hold. */
const IDS_PER_ACTION = 150;
const PLACEMENTS_PER_ACTION = 40;

export interface CoreHooks {
  /** State has changed; `replayed` while the history is read, when nobody is told. */
  onChanges(changes: Change[], replayed: boolean): void;
  onRecord(record: SyncRecord): void;
  aspect(): number;
}

function inParts(action: BoardAction): BoardAction[] {
  if (action.action === 6)
    return slices(action.els, PLACEMENTS_PER_ACTION).map((els) => ({ ...action, els }));
  if (action.action === 7 || action.action === 8) {
    return slices(action.els, IDS_PER_ACTION).map((els) => ({ ...action, els }));
  }
  return [action];
}

function slices<Item>(items: Item[], size: number): Item[][] {
  const parts: Item[][] = [];
  for (let start = 0; start < items.length; start += size) parts.push(items.slice(start, start + size));
  return parts;
}

function isRecord(record: unknown): record is SyncRecord {
  const { seq, value } = (record ?? {}) as Partial<SyncRecord>;
  return (
    Array.isArray(seq) &&
    typeof seq[0] === 'string' &&
    typeof seq[1] === 'number' &&
    typeof value?.operator === 'string' &&
    Array.isArray(value.actions) &&
    value.actions.length > 0
  );
}

/** State, synchronisation and undo of one board, without anything visible. */
export class BoardCore {
  readonly state = new BoardState();
  dataSync = true;
  private readonly instance = crypto.randomUUID().slice(0, 8);
  private readonly history: History;
  private readonly inbox: Inbox;
  private readonly undone = new Map<string, { steps: Undoable[]; next: number }>();
  private clock = 0;
  private elements = 0;
  private sent = 0;
  private lastRead = 0;
  /** Records that came while the history was being read. */
  private held: SyncRecord[] | undefined = [];
  private secondRead?: ReturnType<typeof setTimeout>;
  private closed = false;

  constructor(
    private readonly access: HistoryAccess,
    private readonly hooks: CoreHooks,
  ) {
    this.history = new History(access);
    this.inbox = new Inbox({
      apply: (record, age) => this.receive(record, age),
      onGap: () => void this.readEnd(),
    });
    this.inbox.skipOwn(this.instance);
  }

  newElementId(): string {
    this.elements += 1;
    return elementId(this.instance, this.elements);
  }

  newPageId(): string {
    return `${crypto.randomUUID().slice(0, 8)}#DEFAULT`;
  }

  upload(file: File, onProgress: (part: number) => void): Promise<string> {
    return this.history.upload(file, onProgress);
  }

  /** An own change: applied, then handed out and stored unless it is private. */
  act(action: BoardAction, { boardId = this.state.page().id, isShared = this.dataSync } = {}): void {
    for (const part of inParts(action)) {
      const value = this.valueOf(part, boardId);
      const changes = isShared
        ? applyValue(this.state, value, this.instance, { aspect: this.hooks.aspect(), age: 0 })
        : apply(this.state, part, {
            operator: this.access.userId,
            boardId,
            aspect: this.hooks.aspect(),
            age: 0,
          });
      if (isShared) this.send(value);
      this.hooks.onChanges(changes, false);
    }
  }

  /** Hands out what the state has already. */
  tell(action: BoardAction): void {
    if (this.dataSync) this.send(this.valueOf(action, this.state.page().id));
  }

  remember(step: Undoable): void {
    const id = this.state.page().id;
    const known = this.undone.get(id) ?? { steps: [], next: 0 };
    known.steps.splice(known.next, Infinity, step);
    known.next = known.steps.length;
    this.undone.set(id, known);
  }

  undo(): void {
    const known = this.undone.get(this.state.page().id);
    if (!known || known.next === 0) return;
    known.next -= 1;
    for (const action of known.steps[known.next]!.back) this.act(action);
  }

  redo(): void {
    const known = this.undone.get(this.state.page().id);
    const step = known?.steps[known.next];
    if (!known || !step) return;
    known.next += 1;
    for (const action of step.again) this.act(action);
  }

  clear(): void {
    const page = this.state.page();
    const visible = page.elements.filter(({ hidden }) => !hidden);
    if (visible.length === 0) return;
    const seen: Record<string, number> = {};
    for (const { id } of visible) {
      const { instance } = splitElementId(id);
      seen[instance] = this.state.seen[instance] ?? 0;
    }
    const els = visible.map(({ id }) => id);
    this.act({ action: 9, seen });
    this.remember({ back: [{ action: 8, els }], again: [{ action: 9, seen }] });
  }

  /** A record of somebody else, from wherever it came. */
  take(record: unknown): void {
    if (!isRecord(record)) return;
    if (this.held) this.held.push(record);
    else this.inbox.take(record);
  }

  /** Reads everything that the class has drawn so far. */
  async join(): Promise<void> {
    this.held ??= [];
    try {
      await this.read(0);
    } finally {
      const held = this.held;
      this.held = undefined;
      for (const record of held) this.inbox.take(record);
    }
    clearTimeout(this.secondRead);
    if (!this.closed) this.secondRead = setTimeout(() => void this.readEnd(), SECOND_READ_MS);
  }

  close(): void {
    this.closed = true;
    clearTimeout(this.secondRead);
    this.inbox.close();
  }

  private valueOf(action: BoardAction, boardId: string): SyncValue {
    this.clock += 1;
    return { operator: this.access.userId, boardId, actions: [action], clock: this.clock };
  }

  private send(value: SyncValue): void {
    const isPassing = value.actions[0].action === 13;
    if (!isPassing) this.sent += 1;
    const record: SyncRecord = { seq: [this.instance, isPassing ? 0 : this.sent], value };
    if (!isPassing) this.history.write(record);
    this.hooks.onRecord(record);
  }

  private receive({ seq, value }: SyncRecord, age: number): boolean {
    this.clock = Math.max(this.clock, value.clock);
    try {
      const changes = applyValue(this.state, value, seq[0], { aspect: this.hooks.aspect(), age });
      this.hooks.onChanges(changes, this.held !== undefined);
      return true;
    } catch (error) {
      if (error instanceof NotYetKnown) return false;
      // A broken record must not stop the ones after it.
      console.warn('A board record could not be applied', error);
      return true;
    }
  }

  private async read(after: number): Promise<void> {
    const { records, last, now } = await this.history.read(after);
    if (this.closed) return;
    for (const record of records) this.inbox.take(record, { age: now - record.at, fromHistory: true });
    this.lastRead = Math.max(this.lastRead, last);
  }

  private async readEnd(): Promise<void> {
    try {
      await this.read(this.lastRead);
    } catch {
      // The next gap or the caller's refresh reads again.
    }
  }
}
