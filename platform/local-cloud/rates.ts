import { GRACE_MS } from '../signalling/wire';

interface Pace {
  perSecond: number;
  /** Requests that are allowed at once after a quiet time. */
  burst: number;
}

/** Messages that a broken connection has held back arrive all at once. */
const afterBreak = (perSecond: number): Pace => ({ perSecond, burst: perSecond * (GRACE_MS / 1000 + 1) });

/** How often something may happen, for each member unless it says otherwise. */
const PACES = {
  message: afterBreak(10),
  /** Drawings, and the teaching side's orders, which follow a pen or a pointer. */
  flow: afterBreak(100),
  /** Everything that the viewers of a live write together: teachers' clients show no more of it smoothly. */
  talk: { perSecond: 120, burst: 600 },
  /** Beyond that, for each viewer who has been quiet: a flood doesn't silence the others. */
  rareWord: { perSecond: 0.2, burst: 1 },
  /** New sessions, and memberships of a group. */
  entry: { perSecond: 1, burst: 20 },
  /** People without an account yet, for each address: a whole school can stand behind one. */
  newcomer: { perSecond: 20, burst: 1000 },
  /** Tries with a password, for each phone number. */
  password: { perSecond: 0.5, burst: 20 },
  /** Viewers' requests about the stage: teachers are told of each. */
  stage: { perSecond: 0.5, burst: 20 },
  like: { perSecond: 10, burst: 50 },
  /** Sent by viewers; each fills the disk for good. */
  picture: { perSecond: 1 / 30, burst: 20 },
  /** New audio/video connections and descriptions, for each pair of members. */
  link: { perSecond: 2, burst: 30 },
  /** Network addresses of two who link, some ten for each; the receiver calls at every one. */
  candidate: { perSecond: 20, burst: 600 },
  /** Requests over HTTP of people who don't teach. */
  command: { perSecond: 20, burst: 400 },
  /** Bytes that a student draws: every member loads them at his entry. */
  drawnByte: { perSecond: 10_000, burst: 5_000_000 },
  /** Bytes that such people store as files. */
  storedByte: { perSecond: 20_000, burst: 300_000_000 },
  /** The same for all viewers of a live together who have not logged in: a program can be as many as it likes. */
  guestByte: { perSecond: 100_000, burst: 2_000_000_000 },
  /** Of each connection; dear requests count several times. Beyond it the next ones are read later. */
  request: { perSecond: 200, burst: 2000 },
} satisfies Record<string, Pace>;

type PaceName = keyof typeof PACES;

const DISK_BLOCK_BYTES = 4096;
/** What a file uses up: an empty one takes its place on the disk, too. */
export const bytesOnDisk = (length: number) => Math.max(length, DISK_BLOCK_BYTES);

/** Is used up by what happens and fills up again all the time. */
export class Budget {
  private readonly pace: Pace;
  private left: number;

  constructor(
    name: PaceName,
    private at = performance.now(),
  ) {
    this.pace = PACES[name];
    this.left = this.pace.burst;
  }

  /** Several are taken together or not at all. */
  take(count = 1, now?: number): boolean {
    this.fill(now);
    if (count > this.left) return false;
    this.left -= count;
    return true;
  }

  /** Milliseconds until somebody who waits in line has his turn; infinite when the line is too long. */
  queue(longestMs: number, now?: number): number {
    this.fill(now);
    const wait = Math.max(0, ((1 - this.left) / this.pace.perSecond) * 1000);
    if (wait > longestMs) return Infinity;
    this.left -= 1;
    return wait;
  }

  /** For what has happened already. Gives the milliseconds until the budget is no longer overdrawn. */
  spend(count: number, now?: number): number {
    this.fill(now);
    this.left -= count;
    return Math.max(0, (-this.left / this.pace.perSecond) * 1000);
  }

  isFull(now?: number): boolean {
    this.fill(now);
    return this.left === this.pace.burst;
  }

  private fill(now = performance.now()): void {
    const { burst, perSecond } = this.pace;
    this.left = Math.min(burst, this.left + ((now - this.at) / 1000) * perSecond);
    this.at = now;
  }
}

/** A budget of each kind for each member, also over several connections. */
export class Rates {
  private readonly budgets = new Map<PaceName, Map<string, Budget>>();

  reset(): void {
    this.budgets.clear();
  }

  take(name: PaceName, key: string, count?: number, now?: number): boolean {
    return this.use(name, key, (budget) => budget.take(count, now), now);
  }

  queue(name: PaceName, key: string, longestMs: number, now?: number): number {
    return this.use(name, key, (budget) => budget.queue(longestMs, now), now);
  }

  private use<Result>(name: PaceName, key: string, act: (budget: Budget) => Result, now?: number): Result {
    const budgets = this.budgets.get(name) ?? new Map<string, Budget>();
    this.budgets.set(name, budgets);
    const budget = budgets.get(key) ?? new Budget(name, now);
    const result = act(budget);
    // The longest unused stand first: those of members who have left go away. Some kinds take hours to fill up.
    budgets.delete(key);
    budgets.set(key, budget);
    const [oldest] = budgets;
    if (oldest?.[1].isFull(now)) budgets.delete(oldest[0]);
    return result;
  }
}
