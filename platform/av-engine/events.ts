import type { AvEngineEvents, EngineListener } from './contract';

type Listeners = { [Name in keyof AvEngineEvents]?: Set<EngineListener<Name>> };

/** Events of one engine. A listener that fails does not keep the others from hearing. */
export class EngineEventHub {
  private readonly listeners: Listeners = {};

  on<Name extends keyof AvEngineEvents>(name: Name, listener: EngineListener<Name>): void {
    const listeners: Set<EngineListener<Name>> = this.listeners[name] ?? new Set();
    listeners.add(listener);
    (this.listeners as Record<Name, Set<EngineListener<Name>>>)[name] = listeners;
  }

  off<Name extends keyof AvEngineEvents>(name: Name, listener: EngineListener<Name>): void {
    this.listeners[name]?.delete(listener);
  }

  emit<Name extends keyof AvEngineEvents>(name: Name, ...values: AvEngineEvents[Name]): void {
    for (const listener of [...(this.listeners[name] ?? [])]) {
      try {
        listener(...values);
      } catch (error) {
        console.error(`Listener of ${name} failed`, error);
      }
    }
  }

  /** For answers that are known at once: the caller's own turn ends first. */
  emitLater<Name extends keyof AvEngineEvents>(name: Name, ...values: AvEngineEvents[Name]): void {
    setTimeout(() => this.emit(name, ...values));
  }

  clear(): void {
    for (const listeners of Object.values(this.listeners)) listeners.clear();
  }
}
