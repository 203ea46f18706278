/*
 * Hands listeners and values to a private Node emitter, checking both by event name against
 * ShellWindowEvents; listeners run synchronously, in the order they were added.
 */
import { EventEmitter } from 'node:events';
import type { ShellWindowEvents } from '../contract';

type Listener<Name extends keyof ShellWindowEvents> = (...values: ShellWindowEvents[Name]) => void;

/** The events of one window, with the types of their values. */
export class WindowEmitter {
  private readonly emitter = new EventEmitter();

  on<Name extends keyof ShellWindowEvents>(name: Name, listener: Listener<Name>): void {
    // Only the type changes, so off can remove the same function.
    this.emitter.on(name, listener as (...values: any[]) => void);
  }

  off<Name extends keyof ShellWindowEvents>(name: Name, listener: Listener<Name>): void {
    this.emitter.off(name, listener as (...values: any[]) => void);
  }

  emit<Name extends keyof ShellWindowEvents>(name: Name, ...values: ShellWindowEvents[Name]): void {
    this.emitter.emit(name, ...values);
  }
}
