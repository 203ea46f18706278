import type { Size } from '@common/geometry';
import type { DevToolsSession } from './devtools';

const FORMAT = { format: 'jpeg', quality: 80 };
/** When nobody has asked for so long, the browser stops making pictures. */
const PATIENCE_MS = 3000;

interface Picture {
  /** Base64. */
  data: string;
  /** The picture's own number, whatever its name says. */
  sessionId: number;
}

/** What a page shows, picture after picture, made no faster than somebody takes them. */
export class Film {
  /** The browser waits while two pictures have not been acknowledged. */
  private waiting: Picture[] = [];
  private newest: Uint8Array<ArrayBuffer> | undefined;
  private end: NodeJS.Timeout | undefined;

  constructor(private readonly session: DevToolsSession) {}

  /** The newest picture as JPEG; nothing while the page looks as before, unless `evenUnchanged`. */
  next({ width, height }: Size, evenUnchanged: boolean): Uint8Array<ArrayBuffer> | undefined {
    if (!this.end) {
      this.session.tell('Page.startScreencast', { ...FORMAT, maxWidth: width, maxHeight: height });
    }
    clearTimeout(this.end);
    this.end = setTimeout(() => this.stop(), PATIENCE_MS).unref();
    const pictures = this.waiting.splice(0);
    for (const { sessionId } of pictures) this.session.tell('Page.screencastFrameAck', { sessionId });
    const next = pictures.at(-1);
    if (next) this.newest = Buffer.from(next.data, 'base64');
    return next || evenUnchanged ? this.newest : undefined;
  }

  handle(method: string, params: unknown): void {
    if (method === 'Page.screencastFrame') this.waiting.push(params as Picture);
  }

  private stop(): void {
    this.end = undefined;
    this.waiting = [];
    this.newest = undefined;
    this.session.tell('Page.stopScreencast');
  }
}
