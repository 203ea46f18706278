/*
 * Plays random sessions of three members through `apply` and checks that all of them end with the
 * same view. An action is applied at once by its author, reaches the other members in random
 * order, and enters the history in its author's order. Newcomers see that history and nothing
 * else, and read it in several instalments. Before the comparison everything still under way is
 * delivered.
 */
import { expect, test } from 'vitest';
import { BoardRecords } from '../../local-cloud/hubs/board/records';
import { DEFAULT_FILE, type BoardAction, type StoredRecord } from '../wire';
import { Inbox } from '../sync/inbox';
import { apply } from './apply';
import { BoardState } from './state';

/** Seeded random numbers: a failure names the seed that reproduces it. */
function createDice(seed: number) {
  let state = seed;
  const roll = (sides: number) => {
    // `Math.imul` keeps the low 32 bits exactly, where a plain product could lose them to
    // rounding; `>>> 0` makes the result unsigned, so that the roll below is never negative.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    // The quotient stays below 1, so the result stays below `sides`: a state of 2 ** 31 with 3
    // sides gives 1. With 0 sides it is 0, and `pick` returns undefined for an empty list.
    return Math.floor((state / 2 ** 32) * sides);
  };
  return { roll, pick: <Value>(values: readonly Value[]) => values[roll(values.length)] };
}
type Dice = ReturnType<typeof createDice>;

class Member {
  readonly state = new BoardState();
  readonly waiting: StoredRecord[] = [];
  /** On their way to the history, in order. */
  readonly unwritten: StoredRecord[] = [];
  /**
   * Raised to the highest clock heard and by one for each own action, so that an action is later
   * than all its author knew: at 4, after hearing 7, the next one gets 8.
   */
  private clock = 0;
  private sent = 0;
  private elements = 0;
  /**
   * The stroke this member is drawing, with the board it began on.
   */
  private line?: { el: string; boardId: string };

  constructor(readonly instance: string) {}

  /** Answers whether elements are to come back that have not been heard of. */
  take(record: StoredRecord): boolean {
    const { boardId, operator, clock, actions } = record.value;
    this.clock = Math.max(this.clock, clock);
    const stamp = { clock, instance: record.seq[0] };
    const changes = apply(this.state, actions[0], { boardId, operator, stamp, age: 0 });
    return changes.some(({ kind }) => kind === 'lacking');
  }

  /** Something that a member could do with the board as it stands here. */
  act({ roll, pick }: Dice): StoredRecord | undefined {
    const { outline, drawings } = this.state;
    const page = outline.page();
    // Undefined on a board without elements; the choices that need one then drop out.
    const shown = pick(drawings.on(page.id));
    const fid = pick(['f1', 'f2'])!;
    const point = () => roll(10_000);
    const el = `${this.instance}.${this.elements + 1}`;
    const at = { x: point(), y: point() };
    const other = pick([...outline.pages.values()])!;
    // Impossible actions stay in the list as undefined. Picking one lets the turn pass without an
    // action.
    const choices: (BoardAction | undefined)[] = [
      { action: 3, el, shape: 4, from: at, endPoint: { x: point(), y: point() }, w: 50, c: 'red' },
      { action: 2, el, ...at, p: [at.x, at.y], w: 50, c: 'red' },
      this.line && { action: 2, el: this.line.el, ...at, p: [at.x, at.y, 5, 5] },
      this.line && { action: 2, el: this.line.el, ...at, p: [at.x, at.y], end: 1 },
      shown && { action: 6, els: [{ el: shown.id, at, size: { w: point(), h: point() } }] },
      shown && { action: pick([7, 8] as const)!, els: [shown.id] },
      shown && roll(3) === 0 ? { action: 9, seen: drawings.seenOf([...drawings.on(page.id)]) } : undefined,
      { action: 401, toBoardId: other.id, fid: other.fileId },
      { action: 301, scale: 100 + roll(200), cx: point(), cy: point() },
      { action: 402, step: roll(4) },
      { action: 201, fid, kind: 'slides', title: fid, url: fid, pages: 2 },
      { action: 202, fid },
      { action: 101, fid: page.fileId, id: `${this.instance}${this.sent}#${page.fileId}` },
      { action: 102, fid: other.fileId, id: other.id },
    ];
    const action = pick(choices);
    if (!action) return undefined;
    const isFirst = 'el' in action && action.el === el;
    // An id is used up when its element is actually drawn; otherwise the next turn offers it
    // again.
    if (isFirst) this.elements += 1;
    // Further parts of a stroke belong to the board it began on, even if the page has been turned
    // since.
    const boardId = action.action === 2 && !isFirst ? this.line!.boardId : page.id;
    if (action.action === 2) this.line = action.end ? undefined : { el: action.el, boardId };
    this.clock += 1;
    this.sent += 1;
    const value = { operator: this.instance, boardId, clock: this.clock, actions: [action] as [BoardAction] };
    const record = { seq: [this.instance, this.sent] as [string, number], value, n: 0, at: 0 };
    // The author's own action takes the same path as one heard from others.
    this.take(record);
    return record;
  }

  /**
   * What has to agree in the end: the shown page, the order of files and boards, and the visible
   * elements in their order with their boxes. Points are compared for strokes; other kinds give
   * false there.
   */
  get view() {
    const { outline, drawings } = this.state;
    return {
      shown: outline.page().id,
      files: [...outline.files.values()].map(({ id, pages }) => [id, pages]),
      boards: [...outline.pages.values()].map(({ id, scale, step }) => ({
        id,
        scale,
        step,
        elements: drawings
          .visible(id)
          .map((element) => [element.id, element.box, element.kind === 'stroke' && element.points]),
      })),
    };
  }
}

/** Knows the others through the history alone. */
class Newcomer extends Member {
  private readonly inbox = new Inbox(this.instance, () => {});
  private last = 0;

  read(history: BoardRecords, after = this.last): void {
    // Reading from 0 returns records that were taken before; the inbox filters them out, so that
    // none is applied twice.
    const records = history.read(after).filter((record) => this.inbox.isNew(record, true));
    // All records are applied before the results are searched. `some` would stop at the first
    // lacking one and leave the rest unapplied.
    const isLacking = records.map((record) => this.take(record)).includes(true);
    this.last = history.last;
    // Reads everything once more for elements that an earlier answer left out. A read from 0
    // doesn't repeat itself, so this ends after one extra round.
    if (isLacking && after > 0) this.read(history, 0);
  }
}

test('members who act at once and hear of each other in any order end with the same board', () => {
  for (let seed = 1; seed <= 200; seed += 1) {
    const dice = createDice(seed);
    const members = ['a', 'b', 'c'].map((instance) => new Member(instance));
    const history = new BoardRecords();
    const hear = (member: Member) => {
      // Takes a random record, not the oldest, so even the parts of one stroke can arrive out of
      // order. With nothing waiting, `splice` returns an empty list.
      const [record] = member.waiting.splice(dice.roll(member.waiting.length), 1);
      if (record) member.take(record);
    };
    const write = ({ unwritten }: Member) => {
      // First in, first out: each author's records keep their order in the history, while those of
      // different authors mix freely.
      const record = unwritten.shift();
      if (record) history.add(record, 0);
    };
    const newcomers: Newcomer[] = [];
    for (let turn = 0; turn < 120; turn += 1) {
      const member = dice.pick(members)!;
      const record = dice.roll(2) ? member.act(dice) : undefined;
      if (record) {
        member.unwritten.push(record);
        for (const other of members) if (other !== member) other.waiting.push(record);
      }
      hear(dice.pick(members)!);
      write(dice.pick(members)!);
      // Holds at turns 39, 79 and 119. Each time a newcomer joins, and the earlier ones read on
      // from where they stopped.
      if (turn % 40 === 39) {
        newcomers.push(new Newcomer(`newcomer ${turn}`));
        for (const newcomer of newcomers) newcomer.read(history);
      }
    }
    for (const member of members) {
      while (member.waiting.length > 0) hear(member);
      while (member.unwritten.length > 0) write(member);
    }
    // Has to follow the loop above, which writes the last records.
    for (const newcomer of newcomers) newcomer.read(history);

    const [first, ...others] = [...members, ...newcomers];
    // No choice in `act` deletes the default file, so it must still come first; this also rules
    // out that the views agree by being empty.
    expect(first!.view.files[0]![0]).toBe(DEFAULT_FILE);
    for (const other of others) {
      expect(other.view, `seed ${seed}, ${other.instance}`).toEqual(first!.view);
    }
  }
});
