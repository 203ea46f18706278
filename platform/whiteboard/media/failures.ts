/**
 * Limits the failure events of a file. Rooms refresh the board at each one, which loads the file again, so
 * they must stop: after the fourth in a row, at which the big class offers its reload button. Attempts
 * that don't follow at once are the user's, and count anew.
 */
const REPORTS_IN_A_ROW = 4;
const PAUSE_MS = 500;

export class FailureReports {
  private readonly rows = new Map<string, { count: number; at: number }>();

  /** Call it before loading an address; returns whether to raise events for this attempt. */
  begin(address: string): boolean {
    const row = this.rows.get(address);
    if (row && performance.now() - row.at > PAUSE_MS) this.rows.delete(address);
    return (this.rows.get(address)?.count ?? 0) < REPORTS_IN_A_ROW;
  }

  failed(address: string): void {
    const count = (this.rows.get(address)?.count ?? 0) + 1;
    this.rows.set(address, { count, at: performance.now() });
  }

  succeeded(address: string): void {
    this.rows.delete(address);
  }
}
