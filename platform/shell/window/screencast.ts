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

/**
 * Captures the frames of a page on request. The browser pauses while two frames are not acknowledged, so the
 * caller's pace sets the frame rate.
 */
export class Screencast {
  private waiting: Frame[] = [];
  private newest: Uint8Array<ArrayBuffer> | undefined;
  private end: NodeJS.Timeout | undefined;

  constructor(private readonly session: DevToolsSession) {}

  /** The newest frame as JPEG; undefined when it has not changed, unless `evenUnchanged`. */
  next({ width, height }: Size, evenUnchanged: boolean): Uint8Array<ArrayBuffer> | undefined {
    if (!this.end) {
      this.session.tell('Page.startScreencast', { ...FORMAT, maxWidth: width, maxHeight: height });
    }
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

  private stop(): void {
    this.end = undefined;
    this.waiting = [];
    this.newest = undefined;
    this.session.tell('Page.stopScreencast');
  }
}
