import { appendFile, mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readRecord, type StoredRecord, type SyncRecord } from '../../../whiteboard/wire';
import { BoardRecords } from './records';

/** One class's records, in memory and as JSON lines on disk. */
export class BoardHistory {
  private records = new BoardRecords();
  /** Lines that are not on disk yet. */
  private unwritten = '';
  private writing: Promise<boolean> = Promise.resolve(true);

  private constructor(
    readonly name: string,
    private readonly file: string,
    private readonly onError: (error: unknown) => void,
  ) {}

  static async open(folder: string, name: string, onError: (error: unknown) => void): Promise<BoardHistory> {
    await mkdir(folder, { recursive: true });
    const history = new BoardHistory(name, join(folder, `${name}.jsonl`), onError);
    const text = await readFile(history.file, 'utf8').catch(() => '');
    for (const line of text.split('\n')) {
      try {
        const { at, n, ...stored } = JSON.parse(line || '{}') as StoredRecord;
        const record = readRecord(stored, history.nextClock);
        if (record) history.records.add(record, at, n);
      } catch {
        // An incomplete last line: the server ended while writing it.
      }
    }
    return history;
  }

  get nextClock(): number {
    return this.records.nextClock;
  }

  /** Returns the number of the last record. */
  add(records: SyncRecord[], at: number): number {
    const added = records.flatMap((record) => this.records.add(record, at) ?? []);
    this.unwritten += added.map((record) => `${JSON.stringify(record)}\n`).join('');
    this.onDisk(() => this.write());
    return this.records.last;
  }

  /** False: what was added cannot be stored at the moment, and is tried again with the next records. */
  stored(): Promise<boolean> {
    return this.writing;
  }

  read(after: number): { records: StoredRecord[]; last: number } {
    return { records: this.records.read(after), last: this.records.last };
  }

  clear(): void {
    this.records = new BoardRecords();
    this.unwritten = '';
    this.onDisk(() => rm(this.file, { force: true }));
  }

  private async write(): Promise<void> {
    const lines = this.unwritten;
    if (!lines) return;
    this.unwritten = '';
    try {
      await appendFile(this.file, lines);
    } catch (error) {
      // A part of them may stand there, without the end of its last line.
      this.unwritten = `\n${lines}${this.unwritten}`;
      throw error;
    }
  }

  private onDisk(action: () => Promise<void>): void {
    this.writing = this.writing.then(action).then(
      () => true,
      (error) => {
        this.onError(error);
        return false;
      },
    );
  }
}
