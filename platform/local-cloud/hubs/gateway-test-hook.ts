const LONGEST_JOURNAL = 20_000;
/** Key of the actions that name no user. */
const EVERYBODY = '';

interface Connection {
  data: { userId: string };
  conn: { close(discard: boolean): void };
}

interface JournalEntry {
  userId: string;
  room: string;
  content: unknown;
}

/** Lets outside tests read the records of the message gateway and cause faults. */
export class GatewayTestHook {
  private readonly journal: JournalEntry[] = [];
  private readonly refusals = new Map<string, number>();
  private readonly closedUntil = new Map<string, number>();

  constructor(private readonly sockets: () => Promise<Iterable<Connection>>) {}

  record(entry: JournalEntry): void {
    this.journal.push(entry);
    if (this.journal.length > LONGEST_JOURNAL) this.journal.splice(0, LONGEST_JOURNAL / 10);
  }

  isClosedTo(userId: string): boolean {
    return [userId, EVERYBODY].some((key) => Date.now() < (this.closedUntil.get(key) ?? 0));
  }

  /** Counts down the requests that are to fail. */
  refuses(userId: string): boolean {
    const key = [userId, EVERYBODY].find((one) => (this.refusals.get(one) ?? 0) > 0);
    if (key !== undefined) this.refusals.set(key, this.refusals.get(key)! - 1);
    return key !== undefined;
  }

  async answer(method: string, body: any): Promise<unknown> {
    if (method === 'GET') return this.journal;
    const userId = String(body?.userId ?? EVERYBODY);
    if (body?.do === 'refuse') {
      this.refusals.set(userId, Number(body.count ?? 1));
    } else if (body?.do === 'drop') {
      this.closedUntil.set(userId, Date.now() + Number(body.seconds ?? 0) * 1000);
      for (const socket of await this.sockets()) {
        // Not `disconnect`: clients don't reconnect after one.
        if (userId === EVERYBODY || socket.data.userId === userId) socket.conn.close(true);
      }
    } else throw new Error('"do" is drop or refuse');
    return {};
  }
}
