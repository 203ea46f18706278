import type { Size } from '@common/geometry';
import type { DevToolsSession } from '../browser/devtools';

const FORMAT = { format: 'jpeg', quality: 80 };
/** The capture stops after this time without a request. */
const IDLE_LIMIT_MS = 3000;

interface Frame {
  /** Base64. */
  data: string;
  /** Number of the frame, needed to acknowledge it. */
  sessionId: number;
}

/** The window around the page. */
interface PageWindow {
  isVisible(): boolean;
  /** Reads its state from the browser. */
  look(): void;
}

/**
 * Captures the frames of a page on request. The browser pauses while two frames are not acknowledged, so the
 * caller's pace sets the frame rate.
 */
export class Screencast {
  private waiting: Frame[] = [];
  private newest: Uint8Array<ArrayBuffer> | undefined;
  private end: NodeJS.Timeout | undefined;
  private isPaintedUnseen = false;

  constructor(
    private readonly session: DevToolsSession,
    private readonly window: PageWindow,
  ) {}

  /** The newest frame as JPEG; undefined when it has not changed, unless `evenUnchanged`. */
  next({ width, height }: Size, evenUnchanged: boolean): Uint8Array<ArrayBuffer> | undefined {
    if (!this.end) {
      this.session.tell('Page.startScreencast', { ...FORMAT, maxWidth: width, maxHeight: height });
    }
    this.paintUnseen(!this.window.isVisible());
    clearTimeout(this.end);
    this.end = setTimeout(() => this.stop(), IDLE_LIMIT_MS).unref();
    const frames = this.waiting.splice(0);
    for (const { sessionId } of frames) this.session.tell('Page.screencastFrameAck', { sessionId });
    const next = frames.at(-1);
    if (next) this.newest = Buffer.from(next.data, 'base64');
    return next || evenUnchanged ? this.newest : undefined;
  }

  handle(method: string, params: unknown): void {
    if (method === 'Page.screencastFrame') this.waiting.push(params as Frame);
  }

  /**
   * The browser paints no minimised page unless it takes it for focused. The page then believes so, too, and no
   * longer reports when its window comes back.
   */
  private paintUnseen(flag: boolean): void {
    if (this.isPaintedUnseen) this.window.look();
    if (flag === this.isPaintedUnseen) return;
    this.isPaintedUnseen = flag;
    this.session.tell('Emulation.setFocusEmulationEnabled', { enabled: flag });
  }

  private stop(): void {
    this.paintUnseen(false);
    this.end = undefined;
    this.waiting = [];
    this.newest = undefined;
    this.session.tell('Page.stopScreencast');
  }
}
