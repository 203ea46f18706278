import { appendFile, mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoredRecord, SyncRecord } from '../../whiteboard/wire';

/** Of these only the last one for each subject still tells anything. */
function subjectOf({ value }: StoredRecord): string | undefined {
  const [action] = value.actions;
  if (value.actions.length > 1) return undefined;
  if (action.action === 301 || action.action === 402) return `${action.action} ${value.boardId}`;
  if (action.action === 401) return '401';
  if (action.action === 701) return `701 ${action.fid}`;
  if (action.action === 702) return `702 ${action.el}`;
  return undefined;
}

/** What a newcomer has to read: everything but what later records made void. */
export function withoutVoid(records: StoredRecord[]): StoredRecord[] {
  const last = new Map<string, number>();
  for (const record of records) {
    const subject = subjectOf(record);
    if (subject) last.set(subject, record.n);
  }
  return records.filter((record) => {
    const subject = subjectOf(record);
    return !subject || last.get(subject) === record.n;
  });
}

/** One class's records: in memory once asked for, on disk line by line. */
export class BoardHistory {
  private readonly known = new Set<string>();
  private writing: Promise<void> = Promise.resolve();

  private constructor(
    private readonly file: string,
    private readonly onError: (error: unknown) => void,
    readonly records: StoredRecord[],
  ) {
    for (const { seq } of records) this.known.add(seq.join(' '));
  }

  static async open(folder: string, name: string, onError: (error: unknown) => void): Promise<BoardHistory> {
    await mkdir(folder, { recursive: true });
    const file = join(folder, `${name}.jsonl`);
    const text = await readFile(file, 'utf8').catch(() => '');
    const records = text.split('\n').flatMap((line) => {
      try {
        return line ? [JSON.parse(line) as StoredRecord] : [];
      } catch {
        // The last line of a server that was cut off in the middle of a write.
        return [];
      }
    });
    return new BoardHistory(file, onError, records);
  }

  get last(): number {
    return this.records.at(-1)?.n ?? 0;
  }

  /** A record that comes again after a lost answer is kept once. */
  add(records: SyncRecord[], at: number): void {
    const lines: string[] = [];
    for (const record of records) {
      const key = record.seq.join(' ');
      if (this.known.has(key)) continue;
      this.known.add(key);
      const stored = { ...record, n: this.last + 1, at };
      this.records.push(stored);
      lines.push(JSON.stringify(stored));
    }
    if (lines.length > 0) this.onDisk(() => appendFile(this.file, `${lines.join('\n')}\n`));
  }

  clear(): void {
    this.records.length = 0;
    this.known.clear();
    this.onDisk(() => rm(this.file, { force: true }));
  }

  settled(): Promise<void> {
    return this.writing;
  }

  private onDisk(action: () => Promise<void>): void {
    this.writing = this.writing.then(action).catch(this.onError);
  }
}
