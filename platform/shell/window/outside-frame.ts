import type { DevToolsPipe, DevToolsSession } from '../browser/devtools';
import type { WindowOptions } from '../contract';

/**
 * The page's own script can't refuse it there: Ctrl with the wheel would enlarge all windows. As in the page, the browser
 * only waits for it once the document is there.
 */
const REFUSE_ZOOM = `addEventListener('DOMContentLoaded', () =>
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false }));`;

type FrameOptions = Pick<WindowOptions, 'frameUserAgent' | 'frameScript'>;

/** The frame of an outside site in a client page: the page cannot look into it, main can. */
export class OutsideFrame {
  private sessionId: string | undefined;

  constructor(
    private readonly pipe: DevToolsPipe,
    page: DevToolsSession,
    private readonly options: FrameOptions,
    private readonly loaded: (address: string) => void,
  ) {
    const { frameUserAgent: userAgent } = options;
    // The page itself asks for the frame's first document.
    if (userAgent !== undefined) page.tell('Emulation.setUserAgentOverride', { userAgent });
    const filter = [{ type: 'iframe' }];
    page.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    });
  }

  /** Events of the page that holds the frame. */
  handle(method: string, params: any): void {
    if (method !== 'Target.attachedToTarget') return;
    const { sessionId, targetInfo } = params;
    this.prepare(sessionId, targetInfo.targetId);
    this.tell(sessionId, 'Runtime.runIfWaitingForDebugger');
  }

  private prepare(sessionId: string, frameId: string): void {
    this.sessionId = sessionId;
    this.pipe.listen(sessionId, (name, event) => {
      const isLoaded = name === 'Page.lifecycleEvent' && event.name === 'load' && event.frameId === frameId;
      if (isLoaded) void this.run('location.href').then((address) => this.loaded(String(address)));
    });
    const { frameUserAgent: userAgent, frameScript = '' } = this.options;
    if (userAgent !== undefined) this.tell(sessionId, 'Emulation.setUserAgentOverride', { userAgent });
    this.tell(sessionId, 'Page.enable');
    this.tell(sessionId, 'Page.addScriptToEvaluateOnNewDocument', {
      source: REFUSE_ZOOM + frameScript,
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
