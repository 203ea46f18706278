import { atMost } from '@common/at-most';
import { steadyNow } from '@common/steady-time';
import { again, every, isUnanswered, leaveTrace } from '@foundation/http';

const STORE_AGAIN_MS = 3000;
const MOST_REFUSALS = 10;
/** A member who enters within this time hears the message itself. */
const PROMPT_MS = 1000;

/** Says it once more, for those who entered between the word and its storing. */
type Repeat = (isWanted: () => boolean) => unknown;

interface Rules {
  /** False once somebody has ordered otherwise. */
  isWanted?(): boolean;
  repeat?: Repeat;
  /** When the room heard it, unless that is now. */
  toldAt?: number;
}

/**
 * Brings to the server what the room follows already, for whoever enters later: a failure is tried again as long
 * as it is wanted. True once it is stored.
 */
export async function keepStored(
  store: () => Promise<unknown>,
  { isWanted = () => true, repeat = () => {}, toldAt = steadyNow() }: Rules = {},
): Promise<boolean> {
  let refusals = 0;
  const goesOn = (error: unknown) => isUnanswered(error) || ++refusals < MOST_REFUSALS;
  try {
    await again(store, { pauses: every(STORE_AGAIN_MS), goesOn, isWanted });
  } catch (error) {
    leaveTrace(error);
    return false;
  }
  if (steadyNow() - toldAt > PROMPT_MS) repeat(isWanted);
  return true;
}

/**
 * The same for a tool's orders, one after another: the server ends with what the room heard last, and only the latest
 * is tried again.
 */
export class StoredInTurn {
  private readonly inTurn = atMost(1);
  private latest = 0;
  private waiting = 0;

  /** An older order may still reach the server. */
  get isUnderWay(): boolean {
    return this.waiting > 0;
  }

  keep(store: () => Promise<unknown>, repeat: Repeat): void {
    const order = ++this.latest;
    const rules = { isWanted: () => order === this.latest, repeat, toldAt: steadyNow() };
    this.waiting += 1;
    void this.inTurn(() => keepStored(store, rules)).finally(() => (this.waiting -= 1));
  }

  /** Ends the repetition of what has failed. */
  giveUp(): void {
    this.latest += 1;
  }
}
