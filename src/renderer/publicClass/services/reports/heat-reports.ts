import { useRoomModule } from '../../store';
import { me, ownLive, shopCommands } from '../api';

const SHOWN_HEAT = 10;
const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 64_000;

/** Reports this client's share in the popularity of the live. */
type HeatEvent = 'teacher_in_heat' | 'comment_heat' | 'connect_heat' | 'share_heat';
type Counts = Partial<Record<HeatEvent, number>>;

/** Shows the heat at once and tells the server in batches, further apart while it doesn't take them. */
export class HeatReports {
  private pending: Counts = {};
  private pause = FIRST_PAUSE_MS;
  private timer: ReturnType<typeof setTimeout> | undefined;

  count(event: HeatEvent): void {
    useRoomModule().liveHot += SHOWN_HEAT;
    this.pending[event] = (this.pending[event] ?? 0) + 1;
    this.timer ??= setTimeout(() => void this.send(), this.pause);
  }

  private async send(): Promise<void> {
    this.timer = undefined;
    const batch = this.pending;
    this.pending = {};
    try {
      await shopCommands.reportLiveHeat({ ...ownLive(), ...me(), heat: JSON.stringify(batch) });
    } catch {
      this.pause = this.pause >= LONGEST_PAUSE_MS ? FIRST_PAUSE_MS : this.pause * 2;
      for (const [event, count] of Object.entries(batch) as [HeatEvent, number][]) {
        this.pending[event] = (this.pending[event] ?? 0) + count;
      }
    }
  }
}
