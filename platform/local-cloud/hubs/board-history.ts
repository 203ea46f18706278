/*
 * Keeps one class's records in memory for reading and appends new ones to a file, from which open
 * rebuilds the memory. Adding and clearing change the memory at once, while the file operations
 * follow one by one in a chain of promises.
 */
import { appendFile, mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readRecord, type StoredRecord, type SyncRecord } from '../../whiteboard/wire';
import { BoardRecords } from './board-records';

/** One class's records, in memory and as JSON lines on disk. */
export class BoardHistory {
  private records = new BoardRecords();
  private writing: Promise<void> = Promise.resolve();

  private constructor(
    private readonly file: string,
    private readonly onError: (error: unknown) => void,
  ) {}

  static async open(folder: string, name: string, onError: (error: unknown) => void): Promise<BoardHistory> {
    await mkdir(folder, { recursive: true });
    const history = new BoardHistory(join(folder, `${name}.jsonl`), onError);
    const text = await readFile(history.file, 'utf8').catch(() => '');
    for (const line of text.split('\n')) {
      try {
        // The stored time and number go back into add, so records keep both after a restart.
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
    // Records for which BoardRecords returns nothing are not written either.
    const added = records.flatMap((record) => this.records.add(record, at) ?? []);
    const lines = added.map((record) => `${JSON.stringify(record)}\n`).join('');
    if (lines) this.onDisk(() => appendFile(this.file, lines));
    return this.records.last;
  }

  read(after: number): { records: StoredRecord[]; last: number } {
    return { records: this.records.read(after), last: this.records.last };
  }

  clear(): void {
    this.records = new BoardRecords();
    // Queued behind the pending appends, which would otherwise create the file again after its
    // removal.
    this.onDisk(() => rm(this.file, { force: true }));
  }

  private onDisk(action: () => Promise<void>): void {
    // The catch follows each action, so a failed one is reported and the next still runs.
    this.writing = this.writing.then(action).catch(this.onError);
  }
}
