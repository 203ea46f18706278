import type { ImEventName, ImEvents, ImHandler } from './contract';

interface Registration {
  name: ImEventName;
  handler: ImHandler<any>;
  context: unknown;
}

/** Event handlers. The context is part of a handler's identity: one method can serve several objects. */
export class ImEventList {
  private registrations: Registration[] = [];

  add(name: ImEventName, handler: ImHandler<any>, context: unknown): void {
    this.registrations.push({ name, handler, context });
  }

  remove(name: ImEventName, handler: ImHandler<any>, context: unknown): void {
    this.registrations = this.registrations.filter(
      (one) => one.name !== name || one.handler !== handler || one.context !== context,
    );
  }

  raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): void {
    for (const { name: wanted, handler, context } of [...this.registrations]) {
      if (wanted !== name) continue;
      try {
        handler.call(context, { name, data });
      } catch (error) {
        // Raised as an uncaught error of the page; the other handlers still run.
        reportError(error);
      }
    }
  }
}
