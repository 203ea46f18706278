/*
 * Holds the faults that tests order through answer, until the whiteboard's requests run into them.
 * Errors belong to one member, failing addresses to whoever calls them, and the delay to all
 * readers.
 */
import { wait } from '@common/wait';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { BoardHistory } from './history';

/** Lets outside tests cause faults of the whiteboard's server. */
export class BoardTestHook {
  private readonly errors = new Map<string, number>();
  private readonly addresses = new Set<string>();
  private delay = 0;

  /**
   * Takes the lookup rather than a history, because a class can get a new history while the hook
   * lives on.
   */
  constructor(private readonly historyOf: (appId: string, classId: string) => Promise<BoardHistory>) {}

  /** Whether a test has ordered this address to fail. */
  fails({ href }: URL): boolean {
    // Compares the whole address with its query. An entry stays, so every further request to it
    // fails too.
    return this.addresses.has(href);
  }

  /** Error code ordered for this member's next read of the history. */
  async faultOf(userId: string): Promise<number | undefined> {
    if (this.delay > 0) await wait(this.delay);
    const status = this.errors.get(userId);
    // One order makes one read fail; the next one succeeds again.
    this.errors.delete(userId);
    return status;
  }

  async answer(method: string, body: any, { searchParams }: URL): Promise<object> {
    const classId = String(body?.classId ?? searchParams.get('classId') ?? '');
    const apps = [BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID];
    // A test names just the class, so both apps' histories are read or cleared together.
    const histories = await Promise.all(apps.map((appId) => this.historyOf(appId, classId)));
    if (method === 'GET') return { records: histories.flatMap((history) => history.read(0).records) };
    switch (body?.do) {
      case 'error':
        // A missing or unreadable code becomes 500, and a second order for the same member
        // replaces the first.
        this.errors.set(String(body.userId), Number(body.code) || 500);
        break;
      case 'slow':
        this.delay = Number(body.ms) || 0;
        break;
      case 'fail':
        this.addresses.add(String(body.url));
        break;
      case 'clear':
        for (const history of histories) history.clear();
        break;
      default:
        throw new Error(`No such action: ${body?.do}`);
    }
    return {};
  }
}
