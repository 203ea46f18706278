import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import { leaveTrace } from '@foundation/http';
import { askSpread } from '../../ask-spread';

/** Between two questions that the same member causes. */
const PAUSE_MS = 5000;
/** Others' messages wait no longer for an answer. */
const LONGEST_WAIT_MS = 5000;

/** Brings the members' list up to date when a message contradicts it: one question for many messages. */
export class MemberLookUps {
  private loading: Promise<unknown> | undefined;
  private next: Promise<void> | undefined;
  private spread: ReturnType<typeof setTimeout> | undefined;
  /** By member, when the answer came or was no longer waited for. */
  private readonly endedAt = new Map<string, number>();

  constructor(private readonly load: () => Promise<unknown>) {}

  /** Undefined when this member has caused a question a moment ago. */
  now(userId: string): Promise<void> | undefined {
    if (steadyNow() - (this.endedAt.get(userId) ?? -Infinity) < PAUSE_MS) return undefined;
    return Promise.race([this.refresh(), wait(LONGEST_WAIT_MS)]).then(
      () => void this.endedAt.set(userId, steadyNow()),
    );
  }

  /** Loads the list after the pause, once for all who ask meanwhile. */
  soon(): Promise<void> {
    this.next ??= wait(PAUSE_MS).then(() => {
      this.next = undefined;
      return this.refresh();
    });
    return this.next;
  }

  /** The same for what makes the whole class ask: its members do so one after another. */
  inClass(): void {
    clearTimeout(this.spread);
    this.spread = setTimeout(() => void this.refresh(), PAUSE_MS + askSpread());
  }

  private async refresh(): Promise<void> {
    // A list that was asked for before knows less than the message.
    await this.loading?.catch(leaveTrace);
    this.loading ??= this.load().finally(() => (this.loading = undefined));
    await this.loading.catch(leaveTrace);
  }
}
