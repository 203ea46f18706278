import type { DevToolsPipe, DevToolsSession } from '../browser/devtools';

/** The frame of an outside site in a client page: the page cannot look into it, main can. */
export class OutsideFrame {
  private sessionId: string | undefined;

  constructor(
    private readonly pipe: DevToolsPipe,
    page: DevToolsSession,
    private readonly userAgent: string,
    /** Runs before the frame's own scripts. */
    private readonly script: string,
    private readonly loaded: (address: string) => void,
  ) {
    // The page itself asks for the frame's first document.
    page.tell('Emulation.setUserAgentOverride', { userAgent });
    page.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  }

  /** Events of the page that holds the frame. */
  handle(method: string, params: any): void {
    if (method !== 'Target.attachedToTarget') return;
    const { sessionId, targetInfo } = params;
    if (targetInfo.type === 'iframe') this.prepare(sessionId, targetInfo.targetId);
    this.tell(sessionId, 'Runtime.runIfWaitingForDebugger');
  }

  private prepare(sessionId: string, frameId: string): void {
    this.sessionId = sessionId;
    this.pipe.listen(sessionId, (name, event) => {
      const isLoaded = name === 'Page.lifecycleEvent' && event.name === 'load' && event.frameId === frameId;
      if (isLoaded) void this.run('location.href').then((address) => this.loaded(String(address)));
    });
    this.tell(sessionId, 'Emulation.setUserAgentOverride', { userAgent: this.userAgent });
    this.tell(sessionId, 'Page.enable');
    this.tell(sessionId, 'Page.addScriptToEvaluateOnNewDocument', {
      source: this.script,
      runImmediately: true,
    });
    // These events are told afterwards too, when the frame was faster.
    this.tell(sessionId, 'Page.setLifecycleEventsEnabled', { enabled: true });
  }

  /** A frame that has gone needs no answer. */
  private tell(sessionId: string, method: string, params = {}): void {
    this.pipe.send(method, params, sessionId).catch(() => {});
  }

  async run(expression: string): Promise<unknown> {
    if (!this.sessionId) return undefined;
    const options = { expression, returnByValue: true, awaitPromise: true };
    const answer = await this.pipe.send('Runtime.evaluate', options, this.sessionId).catch(() => undefined);
    return answer?.result.value;
  }
}
