import { DevToolsSession, type DevToolsPipe } from './devtools';
import { inBackground } from '../in-background';

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  canAccessOpener: boolean;
}

/** The browser's pages: each was ordered by address before it came, any other is closed at once. */
export class Targets {
  private readonly accepted = new Set<string>();
  /** Targets that are being closed: the browser tells of each several times. */
  private readonly refused = new Set<string>();
  private readonly orders = new Map<string, (page: DevToolsSession | Promise<DevToolsSession>) => void>();
  private areHeld = false;

  constructor(private readonly pipe: DevToolsPipe) {}

  order(address: string): Promise<DevToolsSession> {
    return new Promise((done) => this.orders.set(address, done));
  }

  /** From now on each new window waits with its first request until its session lets it go on. */
  holdNew(): void {
    this.areHeld = true;
    const options = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    inBackground(this.pipe.send('Target.setAutoAttach', { ...options, filter: [{ type: 'page' }] }));
  }

  handle(method: string, params: any): void {
    if (method === 'Target.targetCreated' || method === 'Target.targetInfoChanged')
      this.see(params.targetInfo);
    if (method === 'Target.attachedToTarget' && params.waitingForDebugger) this.ask(params);
    if (method !== 'Target.targetDestroyed') return;
    this.accepted.delete(params.targetId);
    this.refused.delete(params.targetId);
  }

  /** Where a page's new window goes is told to its session only. */
  private ask({ sessionId, targetInfo }: { sessionId: string; targetInfo: TargetInfo }): void {
    const session = new DevToolsSession(this.pipe, targetInfo.targetId, sessionId);
    const seeAt = (url: string) => this.see({ ...targetInfo, url }, session);
    // A page that can reach its new window stands still with it; ordered ones are out of reach.
    if (this.orders.size === 0 || targetInfo.canAccessOpener) return seeAt('about:blank');
    if (targetInfo.url) return seeAt(targetInfo.url);
    session.listen((method, { url }) => method === 'Page.frameStartedNavigating' && seeAt(url));
    session.tell('Page.enable');
  }

  private see({ targetId, type, url }: TargetInfo, session?: DevToolsSession): void {
    // A new window has no address at first.
    if (type !== 'page' || !url || url.startsWith('devtools:')) return;
    if (this.accepted.has(targetId)) return;
    const taken = this.orders.get(url);
    if (taken) {
      // The session that holds it comes next.
      if (this.areHeld && !session) return;
      this.orders.delete(url);
      this.accepted.add(targetId);
      taken(session ?? DevToolsSession.attach(this.pipe, targetId));
    } else {
      if (!this.refused.has(targetId)) this.refuse(targetId, url);
      session?.tell('Runtime.runIfWaitingForDebugger');
    }
  }
  private refuse(targetId: string, url: string): void {
    this.refused.add(targetId);
    console.warn(`A window that nobody ordered was closed: ${URL.parse(url)?.origin ?? 'no address'}`);
    this.pipe.send('Target.closeTarget', { targetId }).catch(() => {});
  }
}
