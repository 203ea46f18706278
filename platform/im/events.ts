import type { ImEventName, ImEvents, ImHandler } from './contract';

interface Registration {
  name: ImEventName;
  handler: ImHandler<any>;
  context: unknown;
}

/** Handlers are told apart by their context too: one method can serve several objects. */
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
        // The page hears of it, while the other handlers and the connection go on.
        reportError(error);
      }
    }
  }
}
