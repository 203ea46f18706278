type Handler<Values extends unknown[]> = (...values: Values) => void;

interface Registration {
  handler: (...values: never) => void;
  once: boolean;
}

/**
 * Base of every service with events. `Events` maps each event's name to its values:
 * `class Chat extends TinyEventEmitter<{ message: [text: string] }>`.
 *
 * `on` and `once` give back a function that ends the subscription, so that a component can write
 * `onScopeDispose(chat.on('message', show))`.
 */
export class TinyEventEmitter<
  Events extends { [Name in keyof Events]: unknown[] } = Record<string, unknown[]>,
> {
  private readonly registrations = new Map<keyof Events, readonly Registration[]>();

  on<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>): () => void {
    return this.add(name, { handler, once: false });
  }

  once<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>): () => void {
    return this.add(name, { handler, once: true });
  }

  emit<Name extends keyof Events>(name: Name, ...values: Events[Name]): void {
    for (const registration of this.registrations.get(name) ?? []) {
      if (registration.once) this.remove(name, (one) => one === registration);
      registration.handler.apply(this, values as never);
    }
  }

  /** Removes every registration of the handler, one-time ones too. */
  removeListener<Name extends keyof Events>(name: Name, handler: Handler<Events[Name]>): void {
    this.remove(name, (one) => one.handler === handler);
  }

  /* Copy on write: an event in progress keeps iterating over the old list. */

  private add(name: keyof Events, registration: Registration): () => void {
    this.registrations.set(name, [...(this.registrations.get(name) ?? []), registration]);
    return () => this.remove(name, (one) => one === registration);
  }

  private remove(name: keyof Events, isGone: (one: Registration) => boolean): void {
    const list = this.registrations.get(name) ?? [];
    this.registrations.set(
      name,
      list.filter((one) => !isGone(one)),
    );
  }
}
