import type { DevToolsPipe, DevToolsSession } from './devtools';

/** The frame of an outside site in a client page: the page cannot look into it, main can. */
export class OutsideFrame {
  private sessionId: string | undefined;

  constructor(
    private readonly pipe: DevToolsPipe,
    page: DevToolsSession,
    userAgent: string,
    private readonly loaded: (address: string) => void,
  ) {
    page.tell('Emulation.setUserAgentOverride', { userAgent });
    page.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true });
  }

  /** Events of the page that holds the frame. */
  handle(method: string, params: any): void {
    if (method !== 'Target.attachedToTarget' || params.targetInfo.type !== 'iframe') return;
    const { sessionId } = params;
    this.sessionId = sessionId;
    const frameId = params.targetInfo.targetId;
    this.pipe.listen(sessionId, (name, event) => {
      const isLoaded = name === 'Page.lifecycleEvent' && event.name === 'load' && event.frameId === frameId;
      if (isLoaded) void this.run('location.href').then((address) => this.loaded(String(address)));
    });
    this.pipe.send('Page.enable', {}, sessionId).catch(() => {});
    // These events are told afterwards too, when the frame was faster.
    this.pipe.send('Page.setLifecycleEventsEnabled', { enabled: true }, sessionId).catch(() => {});
  }

  async run(expression: string): Promise<unknown> {
    if (!this.sessionId) return undefined;
    const options = { expression, returnByValue: true, awaitPromise: true };
    const answer = await this.pipe.send('Runtime.evaluate', options, this.sessionId).catch(() => undefined);
    return answer?.result.value;
  }
}
