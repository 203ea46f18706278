import type { AvEngineEvents, EngineListener } from './contract';

/** Tell whether a user publishes something of that kind. */
export const AVAILABILITY_EVENTS = {
  audio: 'onUserAudioAvailable',
  video: 'onUserVideoAvailable',
  sub: 'onUserSubStreamAvailable',
} as const;

type Listeners = { [Name in keyof AvEngineEvents]?: Set<EngineListener<Name>> };

/** Events of one engine. An exception in a listener does not stop the later ones. */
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
        // Raised as an uncaught error of the page.
        reportError(error);
      }
    }
  }

  /** Emits in a later turn, as callers expect of answers that are known at once. */
  emitLater<Name extends keyof AvEngineEvents>(name: Name, ...values: AvEngineEvents[Name]): void {
    setTimeout(() => this.emit(name, ...values));
  }

  clear(): void {
    for (const listeners of Object.values(this.listeners)) listeners.clear();
  }
}
