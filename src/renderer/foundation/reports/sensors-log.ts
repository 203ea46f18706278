import type { AnalyticsEventName } from '../constants/analytics-events';

export interface AnalyticsClient {
  track(event: string, properties: object): void;
}

/**
 * Event tracking for the operator's analytics. Each page derives its own service, whose `getLogOpt` returns
 * the properties common to all events. Events are queued until these and the client are available.
 */
export class SensorsLog {
  private sensors?: AnalyticsClient;
  private logOpt: object | null = null;
  private readonly waiting: { name: AnalyticsEventName; extra: object | null }[] = [];

  init(client: AnalyticsClient | undefined): void {
    if (client) this.sensors = client;
    else console.error('This page has no analytics client');
  }

  sentLog(name: AnalyticsEventName, extra: object | null = null): void {
    this.waiting.push({ name, extra });
    this.logOpt ??= this.getLogOpt();
    if (!this.logOpt || !this.sensors) return;
    try {
      for (let event = this.waiting.shift(); event; event = this.waiting.shift()) {
        const properties = { ...this.logOpt, ...event.extra };
        console.debug(event.name, properties);
        this.sensors.track(event.name, properties);
      }
    } catch (error) {
      console.error('An analytics event was lost', error);
    }
  }

  /** Properties of every event, or null while they aren't known. */
  protected getLogOpt(): object | null {
    return null;
  }
}
