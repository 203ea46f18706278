import type { CloudArea } from '../contract';

/** What outside tests may see and steer; alive in test mode only. */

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
  times: number;
}

const LONGEST_JOURNAL = 20_000;
const HIDDEN_FIELDS = new Set(['password', 'confirem_password']);

const withoutPasswords = (fields: unknown) =>
  JSON.parse(JSON.stringify(fields), (key, value) => (HIDDEN_FIELDS.has(key) ? '***' : value));

export class TestDesk {
  private journal: JournalEntry[] = [];
  private prepared: PreparedAnswer[] = [];

  constructor(private readonly reset: () => void) {}

  record(entry: JournalEntry): void {
    this.journal.push({ ...entry, fields: withoutPasswords(entry.fields) });
    if (this.journal.length > LONGEST_JOURNAL) this.journal.splice(0, LONGEST_JOURNAL / 10);
  }

  /** The answer prepared for this request, counted down. "path/*" stands for everything below. */
  take(path: string): PreparedAnswer | undefined {
    const found = this.prepared.find(({ path: wanted }) =>
      wanted.endsWith('*') ? path.startsWith(wanted.slice(0, -1)) : path === wanted,
    );
    if (found && --found.times <= 0) this.prepared.splice(this.prepared.indexOf(found), 1);
    return found;
  }

  readonly hooks: CloudArea['testHooks'] = {
    reset: () => {
      this.journal = [];
      this.prepared = [];
      this.reset();
      return {};
    },
    journal: () => this.journal,
    next: (_method, body) => {
      const path = String(body?.path ?? '').replace(/^\//, '');
      if (!path) throw new Error('next needs a path');
      this.prepared.push({ ...body, path, times: Math.max(1, Number(body.times ?? 1)) });
      return {};
    },
  };
}
