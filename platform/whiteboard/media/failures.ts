/**
 * Callers load the board anew at each reported failure, so the reports must end. The fourth in a row is
 * the last: on it the big class offers its reload button. Who tries again later is told again.
 */
const REPORTS_IN_A_ROW = 4;
const PAUSE_MS = 2000;

export class FailureReports {
  private readonly rows = new Map<string, { count: number; at: number }>();

  /** An address is loaded; answers whether callers are to hear of this attempt. */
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
