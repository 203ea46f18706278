import type { Core } from '../core';
import { wait } from '@common/wait';
import type { WindowManager } from '../windows/window-manager';

/** Later starts wait for this client as well, so it can't be much longer. */
const LONGEST_WAIT_MS = 20_000;

/** Whether the server still lacks pieces of a recorded class. */
export class RecordingUpload {
  isRunning = false;
  private stopped = () => {};

  changed(isRunning: boolean): void {
    this.isRunning = isRunning;
    if (!isRunning) this.stopped();
  }

  /** Lets the recording page finish while no window is seen any more. */
  async finish({ windows, print, follow }: Core & { windows: WindowManager }): Promise<void> {
    if (!this.isRunning) return;
    print('info', 'The client ends when the recording has been uploaded');
    follow(windows.get('entrance')?.hide());
    const isDone = new Promise<void>((resolve) => (this.stopped = resolve)).then(() => true);
    if (!(await Promise.race([isDone, wait(LONGEST_WAIT_MS)]))) {
      print('warn', 'The end of the recording could not be uploaded in time');
    }
  }
}
