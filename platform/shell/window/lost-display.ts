import { displayAround, type DisplayInfo } from '@common/geometry';
import { wait } from '@common/wait';
import { inBackground } from '../in-background';
import type { Frame } from './frame';

/** A window's size and place can arrive after its new state. */
const ARRIVED_MS = 300;

/**
 * Notices that the window's display has been unplugged. Window managers then leave a strip of the window at the edge of
 * another display, or move it nowhere.
 */
export class LostDisplay {
  /** All that there were since the window was last looked at. */
  private former: readonly DisplayInfo[] = [];

  constructor(
    private readonly frame: Frame,
    private readonly displays: () => readonly DisplayInfo[],
    private readonly comeBack: () => Promise<unknown>,
  ) {}

  async displaysChanged(before: readonly DisplayInfo[]): Promise<void> {
    this.former = [...this.former, ...before];
    await this.check();
  }

  /** A minimised or maximised window is looked at when it has its own size again. */
  stateChanged(): void {
    if (this.former.length > 0) inBackground(wait(ARRIVED_MS).then(() => this.check()));
  }

  /** A window that its user has put beside all displays stays there. */
  private async check(): Promise<void> {
    // One that has closed needs no place.
    await this.frame.look().catch(() => {});
    const { former, frame } = this;
    if (former.length === 0 || frame.state !== 'normal') return;
    this.former = [];
    const isLost = displayAround(former, frame.bounds) && !displayAround(this.displays(), frame.bounds);
    if (isLost) await this.comeBack();
  }
}

interface Placed {
  parent: unknown;
  displaysChanged(before: readonly DisplayInfo[]): Promise<void>;
}

/** Children find their place by their parent's. */
export async function tellOfDisplays(windows: Placed[], before: readonly DisplayInfo[]): Promise<void> {
  for (const areChildren of [false, true]) {
    const generation = windows.filter(({ parent }) => Boolean(parent) === areChildren);
    await Promise.all(generation.map((window) => window.displaysChanged(before)));
  }
}
