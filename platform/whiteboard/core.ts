import {
  isSyncRecord,
  readRecord,
  type BoardAction,
  type HistoryAnswer,
  type SyncRecord,
  type SyncValue,
} from './wire';
import { apply } from './model/apply';
import type { Change } from './model/changes';
import { paintedBox } from './model/elements';
import { BoardState } from './model/state';
import { History, HistoryRefusal, type HistoryAccess } from './sync/history';
import { Inbox } from './sync/inbox';
import { UndoLists, type Undoable } from './sync/undo';
import { UnsavedElements } from './sync/unsaved';
import { newInstance } from './ownership';

/** Records sent between the first read of the history and the join of the IM group are missed. */
const SECOND_READ_MS = 2000;
/** Regular reads find records that were lost with a broken connection. */
const NEXT_READ_MS = 5000;
/** Delay before missing elements are read. When they are not stored by then, a regular read finds them. */
const LACKING_MS = 500;
/** These two keep each record well below the largest IM message. */
const IDS_PER_ACTION = 120;
const PLACEMENTS_PER_ACTION = 36;

/** Where a change comes from. Those of "history" raise no events. */
export type Origin = 'own' | 'others' | 'history';

interface CoreHooks {
  onChanges(changes: Change[], origin: Origin): void;
  onRecord(record: SyncRecord): void;
  onRefused(refusal: HistoryRefusal): void;
}

interface ActOptions {
  boardId?: string;
  isShared?: boolean;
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

/** State, synchronisation and undo of one board, without its display. */
export class BoardCore {
  readonly state = new BoardState();
  dataSync = true;
  private readonly instance: string;
  private readonly history: History;
  private readonly inbox: Inbox;
  private readonly undoLists = new UndoLists();
  private readonly unsaved = new UnsavedElements();
  private clock = 0;
  private elements = 0;
  private sent = 0;
  private lastRead = 0;
  /** Records received before the first read of the history has ended. */
  private held: unknown[] | undefined = [];
  private nextRead?: ReturnType<typeof setTimeout>;
  private lackingRead?: ReturnType<typeof setTimeout>;
  private closed = false;

  constructor(
    readonly access: HistoryAccess,
    private readonly hooks: CoreHooks,
  ) {
    this.instance = newInstance(access.userId);
    this.history = new History(access, (refusal) => hooks.onRefused(refusal));
    this.inbox = new Inbox(this.instance, () => void this.readMore(this.lastRead));
  }

  newElementId(): string {
    this.elements += 1;
    return `${this.instance}.${this.elements}`;
  }

  /** Applies a change of this user, then sends and stores it unless it is private. */
  act(action: BoardAction, { boardId = this.state.page().id, isShared = true }: ActOptions = {}): Change[] {
    return inParts(action).flatMap((part) => {
      const value = this.valueOf(part, boardId);
      const isPrivate = !isShared || !this.dataSync;
      const changes = this.apply(value, { isPrivate });
      if (!isPrivate) this.send(value);
      this.hooks.onChanges(changes, 'own');
      return changes;
    });
  }

  /** Sends and stores a change that has been applied already. */
  tell(action: BoardAction, boardId: string): void {
    if (this.dataSync) this.send(this.valueOf(action, boardId));
  }

  remember(boardId: string, step: Undoable): void {
    this.undoLists.remember(boardId, step);
  }

  undo(): void {
    this.undoLists.undo(this.state.page().id, (action) => this.act(action).length > 0);
  }

  redo(): void {
    this.undoLists.redo(this.state.page().id, (action) => this.act(action).length > 0);
  }

  clear(): void {
    const boardId = this.state.page().id;
    const visible = this.state.drawings.visible(boardId);
    if (visible.length === 0) return;
    const els = visible.map(({ id }) => id);
    const seen = this.state.drawings.seenOf(visible);
    this.act({ action: 9, seen });
    this.remember(boardId, { back: { action: 8, els }, again: { action: 9, seen } });
  }

  /** Takes a record of another member. */
  take(record: unknown): void {
    if (this.held) this.held.push(record);
    else this.hear(record, 'others');
  }

  /** This member's drawings that could not be stored will go from the board. */
  memberLeft(userId: string): void {
    this.unsaved.leave(userId);
  }

  /** Reads the whole history. */
  async join(): Promise<void> {
    try {
      this.takeHistory(await this.history.readAll(), 'history');
    } finally {
      const held = this.held ?? [];
      this.held = undefined;
      for (const record of held) this.hear(record, 'history');
    }
    this.readLater(SECOND_READ_MS);
  }

  close(): void {
    this.closed = true;
    clearTimeout(this.nextRead);
    clearTimeout(this.lackingRead);
    this.inbox.close();
    this.history.close();
  }

  private valueOf(action: BoardAction, boardId: string): SyncValue {
    this.clock += 1;
    return { operator: this.access.userId, boardId, actions: [action], clock: this.clock };
  }

  private apply(
    { operator, boardId, clock, actions: [action] }: SyncValue,
    { instance = this.instance, age = 0, isPrivate = false },
  ): Change[] {
    const context = { operator, boardId, stamp: { clock, instance }, age, isPrivate };
    return apply(this.state, action, context);
  }

  private send(value: SyncValue): void {
    const isPassing = value.actions[0].action === 13;
    if (!isPassing) this.sent += 1;
    const record: SyncRecord = { seq: [this.instance, isPassing ? 0 : this.sent], value };
    if (!isPassing) this.history.write(record);
    this.hooks.onRecord(record);
  }

  private hear(message: unknown, origin: Origin): void {
    const record = readRecord(message, this.clock + 1);
    if (record) this.receive(record, origin);
  }

  /** `age` is given for records of the history only. */
  private receive(record: SyncRecord, origin: Origin, age?: number): void {
    if (age !== undefined) this.unsaved.save(record);
    if (!this.inbox.isNew(record, age !== undefined)) return;
    if (age === undefined) this.unsaved.hear(record);
    this.clock = Math.max(this.clock, record.value.clock);
    const changes = this.apply(record.value, { instance: record.seq[0], age });
    if (origin === 'others' && changes.some(({ kind }) => kind === 'lacking')) {
      this.lackingRead ??= setTimeout(() => {
        this.lackingRead = undefined;
        void this.readMore(0);
      }, LACKING_MS);
    }
    this.hooks.onChanges(changes, origin);
  }

  private takeHistory({ records, last, now }: HistoryAnswer, origin: Origin): void {
    if (this.closed) return;
    for (const record of records) {
      if (isSyncRecord(record)) this.receive(record, origin, now - record.at);
    }
    this.lastRead = Math.max(this.lastRead, last);
    this.dropLost();
  }

  /** Otherwise those who come later would see another board. */
  private dropLost(): void {
    const lost = this.unsaved.takeLost();
    const changes = lost.flatMap(({ id, instance, numbers }) => {
      // The drawing's owner may be back one day, and store it after all.
      this.inbox.forget(instance, numbers);
      const element = this.state.drawings.drop(id);
      return element
        ? [{ kind: 'redraw' as const, boardId: element.boardId, areas: [paintedBox(element)] }]
        : [];
    });
    if (changes.length > 0) this.hooks.onChanges(changes, 'others');
    if (lost.some(({ isPartlySaved }) => isPartlySaved)) void this.readMore(0);
  }

  /** Returns false after a refusal: further reads are pointless. */
  private async readMore(after: number): Promise<boolean> {
    try {
      const answer = await this.history.read(after);
      this.takeHistory(answer, 'others');
      // Only a full read returns elements that were hidden when this member read the history first.
      const isLacking = answer.records.some(({ value }) => this.lacksElementsOf(value.actions[0]));
      if (after > 0 && isLacking) return await this.readMore(0);
    } catch (error) {
      // No answer: the next regular read tries again.
      if (!(error instanceof HistoryRefusal)) return true;
      this.hooks.onRefused(error);
      return false;
    }
    return true;
  }

  private lacksElementsOf(action: BoardAction): boolean {
    return action.action === 8 && action.els.some((id) => !this.state.drawings.find(id));
  }

  private readLater(wait: number): void {
    clearTimeout(this.nextRead);
    if (this.closed) return;
    this.nextRead = setTimeout(async () => {
      if (await this.readMore(this.lastRead)) this.readLater(NEXT_READ_MS);
    }, wait);
  }
}
