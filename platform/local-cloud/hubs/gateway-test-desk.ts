import type { GatewayCaller } from './gateway';

const LONGEST_JOURNAL = 20_000;

/** What outside tests may see and cause in the message gateway. */
export class GatewayTestDesk {
  private readonly journal: { userId: string; room: string; content: unknown }[] = [];
  private readonly refusals = new Map<string, number>();
  private readonly closedUntil = new Map<string, number>();

  constructor(private readonly callers: () => Iterable<GatewayCaller>) {}

  record({ userId, room }: GatewayCaller, content: unknown): void {
    this.journal.push({ userId, room, content });
    if (this.journal.length > LONGEST_JOURNAL) this.journal.splice(0, LONGEST_JOURNAL / 10);
  }

  isClosedTo(userId: string): boolean {
    return Date.now() < (this.closedUntil.get(userId) ?? 0);
  }

  /** Counts down the requests that are to fail. */
  refuses(userId: string): boolean {
    const left = this.refusals.get(userId) ?? 0;
    if (left > 0) this.refusals.set(userId, left - 1);
    return left > 0;
  }

  answer(method: string, body: any): unknown {
    if (method === 'GET') return this.journal;
    const userId = String(body?.userId ?? '');
    if (!userId) throw new Error('Name a userId');
    if (body.do === 'refuse') {
      this.refusals.set(userId, Number(body.count ?? 1));
    } else if (body.do === 'drop') {
      this.closedUntil.set(userId, Date.now() + Number(body.seconds ?? 0) * 1000);
      for (const caller of this.callers()) if (caller.userId === userId) caller.connection.terminate();
    } else throw new Error('"do" is drop or refuse');
    return {};
  }
}
