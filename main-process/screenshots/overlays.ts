import type { DisplayInfo } from '@common/geometry';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';

/**
 * Single-use windows that cover the displays during a screenshot, one for each. The next ones can be opened
 * in advance, so that a screenshot starts at once.
 */
export class Overlays {
  private prepared: Promise<ShellWindow[]> | undefined;

  constructor(private readonly client: Client) {}

  /** Where windows cannot be hidden, they are opened only when they are to be seen. */
  prepare(): void {
    if (!this.client.shell.canHide || this.prepared) return;
    const opening = this.open();
    this.prepared = opening;
    const discard = () => {
      if (this.prepared === opening) this.client.follow(this.discard());
    };
    opening.then((overlays) => overlays.forEach((overlay) => overlay.on('gone', discard)), discard);
  }

  /** In the order of the displays. */
  take(): Promise<ShellWindow[]> {
    const taken = this.prepared ?? this.open();
    this.prepared = undefined;
    return taken;
  }

  async discard(): Promise<void> {
    const { prepared } = this;
    this.prepared = undefined;
    await Promise.all((await prepared)?.map((overlay) => overlay.destroy()) ?? []);
  }

  private async open(): Promise<ShellWindow[]> {
    const { shell, windows } = this.client;
    const open = ({ bounds }: DisplayInfo) => windows.openBeside('screenCapture', bounds);
    const opened = await Promise.all(shell.displays().map(open));
    return opened.filter((overlay) => overlay !== undefined);
  }
}
