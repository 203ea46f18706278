import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';
import { wait } from '@common/wait';
import type { Overlays } from './overlays';

const PICTURE_LIMIT_MS = 6000;
/** Duration of the system's minimise animation. */
const MINIMIZED_AFTER_MS = 1000;
const LEFT_FULL_SCREEN_AFTER_MS = 500;

/** One screenshot, from the request until the displays are free again. */
export class Screenshot {
  stop!: () => void;
  private readonly stopped = new Promise<void>((done) => (this.stop = done));

  constructor(
    private readonly client: Client,
    /** Gets the chosen region; without a window it is saved as a file. */
    readonly target: ShellWindow | undefined,
  ) {}

  async run(type: string | undefined, overlays: Overlays): Promise<void> {
    const { target } = this;
    const hidesTarget = type === 'minimum' && target;
    try {
      if (hidesTarget) {
        await target.minimize();
        await wait(MINIMIZED_AFTER_MS);
      } else if (process.platform === 'darwin' && target?.isFullScreen()) {
        // macOS: a full-screen window has its own Space, where no overlay can cover it.
        await target.setFullScreen(false);
        await wait(LEFT_FULL_SCREEN_AFTER_MS);
      }
      await this.choose(overlays);
    } finally {
      if (hidesTarget) await target.restore();
    }
  }

  private async choose(ready: Overlays): Promise<void> {
    const { shell, windows, print } = this.client;
    // All displays at once: an overlay must not stand in the picture of the next one.
    const taking = Promise.race([shell.takeScreenPictures(), wait(PICTURE_LIMIT_MS)]);
    const pictures = await taking.catch((error) => void print('error', `截屏失败 ${error}`));
    if (!pictures && process.platform === 'darwin') return this.askForAccess();

    const overlays = await ready.take();
    try {
      const ended = overlays.map((overlay, index) => {
        overlay.send('showCapture', Boolean(this.target), pictures?.[index]);
        return new Promise<void>((done) => {
          for (const event of ['closed', 'gone'] as const) overlay.on(event, () => done());
          overlay.on('download', ({ state }) => {
            windows.send('bigClass', 'captureSaved', state === 'completed');
            done();
          });
        });
      });
      if (ended.length) await Promise.race([this.stopped, ...ended]);
    } finally {
      await Promise.all(overlays.map((overlay) => overlay.destroy()));
    }
  }

  /** macOS: screen recording needs the user's permission. */
  private async askForAccess(): Promise<void> {
    if (this.target) return this.target.send('screenCaptureAuthFailed');
    const message = 'please open the screenCapture permission';
    await this.client.shell.messageBox({ title: 'permission denied', message, buttons: ['ok'] });
  }
}
