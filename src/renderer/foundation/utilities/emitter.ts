type Handler<Values extends unknown[]> = (...values: Values) => void;

interface Registration {
  handler: Handler<any[]>;
  once: boolean;
}

/**
 * Base of every service with events. `Events` maps each event's name to its values:
 * `class Chat extends TinyEventEmitter<{ message: [text: string] }>`.
 *
 * `on` and `once` give back a function that ends the subscription, so that a component can write
 * `onScopeDispose(chat.on('message', show))`.
 */
export class TinyEventEmitter<Events extends { [Name in keyof Events]: any[] } = Record<string, any[]>> {
  private readonly registrations = new Map<keyof Events, Registration[]>();

  on<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>): () => void {
    return this.register(name, handler, false);
  }

  once<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>): () => void {
    return this.register(name, handler, true);
  }

  emit<Name extends keyof Events>(name: Name, ...values: Events[Name]): void {
    for (const registration of [...(this.registrations.get(name) ?? [])]) {
      if (registration.once) this.unregister(name, registration);
      registration.handler.apply(this, values);
    }
  }

  /** Removes every registration of the handler, one-time ones too. */
  removeListener<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>): void {
    const kept = this.registrations.get(name)?.filter((registration) => registration.handler !== handler);
    if (kept) this.registrations.set(name, kept);
  }

  private register<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>, once: boolean) {
    const registration = { handler, once };
    this.registrations.set(name, [...(this.registrations.get(name) ?? []), registration]);
    return () => this.unregister(name, registration);
  }

  private unregister(name: keyof Events, registration: Registration): void {
    const kept = this.registrations.get(name)?.filter((one) => one !== registration);
    if (kept) this.registrations.set(name, kept);
  }
}
