import { GRACE_MS } from '../signalling/wire';

const PER_SECOND = { message: 10, flow: 100 } as const;
/** What a broken connection has held back arrives all at once. */
const BURST_SECONDS = GRACE_MS / 1000 + 1;

/** "flow": drawings, and the teaching side's orders, which follow a pen or a pointer. */
export type MessagePace = keyof typeof PER_SECOND;

/** How many messages each member may send, also over several connections. */
export class MessageRates {
  private readonly budgets = new Map<string, { left: number; at: number }>();

  /** Several at once are taken together or not at all. */
  take(userKey: string, pace: MessagePace, count = 1, now = performance.now()): boolean {
    const key = `${pace} ${userKey}`;
    const most = PER_SECOND[pace] * BURST_SECONDS;
    const before = this.budgets.get(key) ?? { left: most, at: now };
    const left = Math.min(most, before.left + ((now - before.at) / 1000) * PER_SECOND[pace]);
    const isWithin = count <= left;
    this.budgets.set(key, { left: isWithin ? left - count : left, at: now });
    return isWithin;
  }
}
