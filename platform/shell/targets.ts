import type { DevToolsPipe } from './devtools';

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

/** The browser's pages: each was ordered by address before it came, any other is closed at once. */
export class Targets {
  private readonly accepted = new Set<string>();
  private readonly orders = new Map<string, (targetId: string) => void>();

  constructor(private readonly pipe: DevToolsPipe) {}

  order(address: string): Promise<string> {
    return new Promise((done) => this.orders.set(address, done));
  }

  handle(method: string, params: any): void {
    if (method === 'Target.targetCreated' || method === 'Target.targetInfoChanged')
      this.see(params.targetInfo);
    if (method === 'Target.targetDestroyed') this.accepted.delete(params.targetId);
  }

  private see({ targetId, type, url }: TargetInfo): void {
    // A new window has no address at first.
    if (type !== 'page' || !url || url.startsWith('devtools:')) return;
    if (this.accepted.has(targetId)) return;
    const taken = this.orders.get(url);
    if (taken) {
      this.orders.delete(url);
      this.accepted.add(targetId);
      taken(targetId);
    } else {
      console.warn(`A window that nobody ordered was closed: ${URL.parse(url)?.origin ?? 'no address'}`);
      this.pipe.send('Target.closeTarget', { targetId }).catch(() => {});
    }
  }
}
