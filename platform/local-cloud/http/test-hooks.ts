/*
 * Lets tests steer the server and see what it did. The next hook queues answers that the
 * dispatcher takes as requests arrive, and record keeps an entry of each for the journal hook.
 * Reset clears both lists together with the world.
 */
import type { CloudArea } from '../contract';
import { SECOND, timeText } from '../world/clock';
import { find } from '../world/find';
import type { World } from '../world/world';

/** Request journal, prepared answers, reset and clock, for tests from outside; in test mode only. */

export interface JournalEntry {
  time: string;
  method: string;
  path: string;
  fields: unknown;
  person: string;
  status: number;
  answer: unknown;
  milliseconds: number;
}

export interface PreparedAnswer {
  path: string;
  code?: number;
  msg?: string;
  data?: unknown;
  delay?: number;
  /**
   * Uses that are left; take lowers it on the stored object itself.
   */
  times: number;
}

const LONGEST_JOURNAL = 20_000;
const HIDDEN_FIELDS = new Set(['password', 'confirem_password']);

/**
 * The round trip through JSON makes a copy, so the caller's fields stay unmasked, and it reaches
 * nested fields as well.
 */
const withoutPasswords = (fields: unknown) =>
  JSON.parse(JSON.stringify(fields), (key, value) => (HIDDEN_FIELDS.has(key) ? '***' : value));

export class TestHooks {
  private journal: JournalEntry[] = [];
  private prepared: PreparedAnswer[] = [];

  constructor(private readonly world: World) {}

  record(entry: JournalEntry): void {
    this.journal.push({ ...entry, fields: withoutPasswords(entry.fields) });
    // Entry 20,001 drops the oldest 2,000 at once, so that a full journal is not shifted on every
    // request.
    if (this.journal.length > LONGEST_JOURNAL) this.journal.splice(0, LONGEST_JOURNAL / 10);
  }

  /** The answer prepared for this request, counted down. "path/*" stands for everything below. */
  take(path: string): PreparedAnswer | undefined {
    const found = this.prepared.find(({ path: wanted }) =>
      wanted.endsWith('*') ? path.startsWith(wanted.slice(0, -1)) : path === wanted,
    );
    // The earliest match wins. With times 2, the first request leaves 1 and the second removes the
    // answer, but still gets it.
    if (found && --found.times <= 0) this.prepared.splice(this.prepared.indexOf(found), 1);
    return found;
  }

  /**
   * Arrow functions keep this bound, which matters because the dispatcher copies the hooks into
   * another object.
   */
  readonly hooks: CloudArea['testHooks'] = {
    reset: () => {
      this.journal = [];
      this.prepared = [];
      this.world.reset();
      return {};
    },
    journal: () => this.journal,
    /** {seconds}: so much later. {lesson_id, left}: when the lesson has so many seconds to its planned end. */
    clock: (method, body) => {
      const lesson = find(this.world.data.lessons, body?.lesson_id);
      const target = lesson ? lesson.stop_at - Number(body.left) * SECOND : undefined;
      // With left 60 the clock goes to one minute before the planned end; the move is negative if
      // that moment has passed.
      const move = target === undefined ? Number(body?.seconds) * SECOND : target - this.world.now();
      // Other methods only read the time.
      if (method === 'POST') {
        if (!Number.isFinite(move)) throw new Error('clock needs seconds, or a known lesson_id and left');
        this.world.moveClock(move);
      }
      return { now: timeText(this.world.now()) };
    },
    next: (_method, body) => {
      const path = String(body?.path ?? '').replace(/^\//, '');
      if (!path) throw new Error('next needs a path');
      // path and times come after the spread, so the cleaned values replace those sent; 0 times
      // counts as 1.
      this.prepared.push({ ...body, path, times: Math.max(1, Number(body.times ?? 1)) });
      return {};
    },
  };
}
