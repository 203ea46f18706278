import type { Readable, Writable } from 'node:stream';

type DevToolsListener = (method: string, params: any) => void;

/** The browser stops reading for good at a command of 100 MB. */
const LARGEST_COMMAND = 100_000_000;

interface Waiting {
  method: string;
  sessionId: string | undefined;
  done(result: any): void;
  fail(error: Error): void;
}

/** Client for the browser's DevTools pipe: JSON messages, each terminated by a zero byte. */
export class DevToolsPipe {
  private lastId = 0;
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners = new Map<string, DevToolsListener>();
  /** Pieces of the message that has not ended yet. */
  private pieces: Buffer[] = [];
  private closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (piece: Buffer) => this.read(piece));
    input.on('close', () => this.close());
    input.on('error', () => this.close());
    output.on('error', () => this.close());
  }

  send(method: string, params: object = {}, sessionId?: string): Promise<any> {
    if (this.closed) return Promise.reject(new Error(`${method}: the browser has ended`));
    const id = ++this.lastId;
    const command = Buffer.from(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    if (command.length > LARGEST_COMMAND) {
      const refusal = `${method}: ${command.length} bytes are more than the browser takes`;
      console.error(refusal);
      return Promise.reject(new Error(refusal));
    }
    return new Promise((done, fail) => {
      this.waiting.set(id, { method, sessionId, done, fail });
      this.output.write(command);
    });
  }

  /** Events of one session; "" hears those of the browser itself. */
  listen(sessionId: string, listener: DevToolsListener): void {
    this.listeners.set(sessionId, listener);
  }

  private read(piece: Buffer): void {
    let start = 0;
    for (let end = piece.indexOf(0); end !== -1; end = piece.indexOf(0, start)) {
      this.pieces.push(piece.subarray(start, end));
      const text = Buffer.concat(this.pieces).toString('utf8');
      this.pieces = [];
      start = end + 1;
      try {
        this.handle(JSON.parse(text));
      } catch (error) {
        // An exception in one listener must not drop the remaining messages of this chunk.
        console.error(error);
      }
    }
    if (start < piece.length) this.pieces.push(piece.subarray(start));
  }

  private handle(message: any): void {
    if (message.id === undefined) {
      if (message.method === 'Target.detachedFromTarget') this.endSession(message.params.sessionId);
      this.listeners.get(message.sessionId ?? '')?.(message.method, message.params);
      return;
    }
    const waiting = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    if (message.error) waiting?.fail(new Error(`${waiting.method}: ${message.error.message}`));
    else waiting?.done(message.result);
  }

  /** Rejects pending commands of a detached session: the browser never answers them. */
  private endSession(ended: string): void {
    this.listeners.delete(ended);
    for (const [id, { method, sessionId, fail }] of this.waiting) {
      if (sessionId !== ended) continue;
      this.waiting.delete(id);
      fail(new Error(`${method}: the page has gone`));
    }
  }

  private close(): void {
    if (this.closed) return;
    this.closed = true;
    for (const { method, fail } of this.waiting.values()) fail(new Error(`${method}: the browser has ended`));
    this.waiting.clear();
  }
}

/** One page as the DevTools see it. */
export class DevToolsSession {
  constructor(
    private readonly pipe: DevToolsPipe,
    readonly targetId: string,
    private readonly sessionId: string,
  ) {}

  static async attach(pipe: DevToolsPipe, targetId: string): Promise<DevToolsSession> {
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
    return new DevToolsSession(pipe, targetId, sessionId);
  }

  send(method: string, params?: object): Promise<any> {
    return this.pipe.send(method, params, this.sessionId);
  }

  /** For commands whose only failure is that the page is gone. */
  tell(method: string, params?: object): void {
    this.send(method, params).catch(() => {});
  }

  /** The value of an expression in the page. */
  async evaluate(expression: string): Promise<any> {
    const { result } = await this.send('Runtime.evaluate', {
      expression,
      returnByValue: true,
      awaitPromise: true,
    });
    return result.value;
  }

  /**
   * Runs with a user gesture in an isolated world, where the page's changes to built-in functions have no
   * effect.
   */
  async runIsolated(expression: string): Promise<void> {
    const { executionContextId: contextId } = await this.send('Page.createIsolatedWorld', {
      frameId: this.targetId,
      worldName: 'shell',
    });
    await this.send('Runtime.evaluate', { expression, contextId, userGesture: true });
  }

  listen(listener: DevToolsListener): void {
    this.pipe.listen(this.sessionId, listener);
  }
}
