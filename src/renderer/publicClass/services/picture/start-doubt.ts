import { steadyNow } from '@common/steady-time';
import { SETTLED_MS } from '../../constants/times';
import { useRoomModule } from '../../store';
import type { ImService } from '../contract';

/** From the layout of a start until everybody hears of the live. */
const LONGEST_START_MS = 10_000;

/**
 * The start of a round table lays out what its host knew a moment before, and may take out what a guest has shown
 * since. Nobody says so, but a host who chooses the cameras does.
 */
export class StartDoubt {
  private startedAt = -Infinity;
  private decide = (_isTaken: boolean) => {};

  constructor(im: Pick<ImService, 'on'>) {
    im.on('startLive', () => {
      this.startedAt = steadyNow();
      this.decide(true);
    });
    im.on('switchToCamera', () => this.decide(false));
  }

  /** Whether a start has just taken out what this guest shows. Each one does it once. */
  async hasTaken(): Promise<boolean> {
    this.decide(false);
    const hasBegun = steadyNow() - this.startedAt < SETTLED_MS;
    if (useRoomModule().streamPushing && !hasBegun) return false;
    const isTaken = await new Promise<boolean>((resolve) => {
      this.decide = resolve;
      setTimeout(() => resolve(hasBegun), hasBegun ? SETTLED_MS : LONGEST_START_MS);
    });
    if (isTaken) this.startedAt = -Infinity;
    return isTaken;
  }
}
