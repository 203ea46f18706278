import type { DevToolsSession } from '../browser/devtools';

/** Shortest interval between two measurements that gives a meaningful figure. */
const LEAST_SPAN_S = 0.5;

interface Figures {
  at: number;
  processTime: number;
}

/** Processor use of pages: each question is answered with the share since the one before. */
export class PageCpu {
  private readonly last = new WeakMap<DevToolsSession, Figures>();
  private readonly shares = new WeakMap<DevToolsSession, number>();

  percent(session: DevToolsSession): number {
    void this.look(session).catch(() => {});
    return this.shares.get(session) ?? 0;
  }

  private async look(session: DevToolsSession): Promise<void> {
    if (!this.last.has(session)) await session.send('Performance.enable');
    const { metrics }: { metrics: { name: string; value: number }[] } =
      await session.send('Performance.getMetrics');
    const figure = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? 0;
    const now = { at: figure('Timestamp'), processTime: figure('ProcessTime') };
    const before = this.last.get(session);
    const span = before && now.at - before.at;
    if (before && span !== undefined) {
      if (span < LEAST_SPAN_S) return;
      this.shares.set(session, Math.max(0, ((now.processTime - before.processTime) / span) * 100));
    }
    this.last.set(session, now);
  }
}
