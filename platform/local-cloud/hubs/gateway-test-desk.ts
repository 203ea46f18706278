/*
 * Keeps a journal of gateway records and two kinds of faults that tests order through `answer`:
 * requests that fail, and users who are shut out for a time. Whoever serves the callers must ask
 * `isClosedTo` and `refuses`, since nothing here stops a request by itself; only a drop acts at
 * once, by terminating the matching connections.
 */
import type { GatewayCaller } from './gateway';

const LONGEST_JOURNAL = 20_000;
/** Actions that name nobody are meant for all. */
const EVERYBODY = '';

/** What outside tests may see and cause in the message gateway. */
export class GatewayTestDesk {
  private readonly journal: { userId: string; room: string; content: unknown }[] = [];
  private readonly refusals = new Map<string, number>();
  private readonly closedUntil = new Map<string, number>();

  constructor(private readonly callers: () => Iterable<GatewayCaller>) {}

  record({ userId, room }: GatewayCaller, content: unknown): void {
    this.journal.push({ userId, room, content });
    // Drops the oldest 2,000 in one go, so that the array isn't shifted at each further record.
    if (this.journal.length > LONGEST_JOURNAL) this.journal.splice(0, LONGEST_JOURNAL / 10);
  }

  isClosedTo(userId: string): boolean {
    return [userId, EVERYBODY].some((key) => Date.now() < (this.closedUntil.get(key) ?? 0));
  }

  /** Counts down the requests that are to fail. */
  refuses(userId: string): boolean {
    // A user's own refusals are used up before those for everybody.
    const key = [userId, EVERYBODY].find((one) => (this.refusals.get(one) ?? 0) > 0);
    if (key !== undefined) this.refusals.set(key, this.refusals.get(key)! - 1);
    return key !== undefined;
  }

  answer(method: string, body: any): unknown {
    if (method === 'GET') return this.journal;
    const userId = String(body?.userId ?? EVERYBODY);
    if (body?.do === 'refuse') {
      this.refusals.set(userId, Number(body.count ?? 1));
    } else if (body?.do === 'drop') {
      this.closedUntil.set(userId, Date.now() + Number(body.seconds ?? 0) * 1000);
      for (const caller of this.callers()) {
        if (userId === EVERYBODY || caller.userId === userId) caller.connection.terminate();
      }
    } else throw new Error('"do" is drop or refuse');
    return {};
  }
}
