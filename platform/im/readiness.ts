import type { SignallingState } from '../signalling/client';
import { GRACE_MS } from '../signalling/wire';
import type { ImError, ImEventName, ImEvents } from './contract';

type Raise = <Name extends ImEventName>(name: Name, data: ImEvents[Name]) => void;

/** Maps connection states to `SDK_READY`, `SDK_NOT_READY` and the like, in the order that rooms rely on. */
export class Readiness {
  private status: 'due' | 'ready' | 'lost' = 'due';
  private network: ImEvents['NET_STATE_CHANGE']['state'] = 'connected';
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly raise: Raise) {}

  /** `SDK_READY` is deferred: rooms set their own state when the login resolves, and must do so first. */
  loggedIn(): void {
    this.stop();
    this.timer = setTimeout(() => this.becomeReady(), 0);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.status = 'due';
  }

  /** The server has ended the session, so others saw this member leave: rooms must enter again. */
  sessionLost(): void {
    if (this.status === 'ready') this.lose();
  }

  connectionChanged(state: SignallingState, error?: ImError): void {
    if (state === 'connecting') return this.tellNetwork(state);
    clearTimeout(this.timer);
    if (state === 'disconnected') {
      // The server ends the session after the same time.
      this.timer = setTimeout(() => this.lose(), GRACE_MS);
      this.tellNetwork(state);
    } else if (state === 'connected') {
      if (this.status === 'ready') this.tellNetwork(state);
      else this.becomeReady();
    } else if (state === 'refused') {
      if (error) this.raise('ERROR', error);
      if (this.status !== 'lost') this.lose();
    }
  }

  private becomeReady(): void {
    this.status = 'ready';
    this.raise('SDK_READY', undefined);
    if (this.network !== 'connected') this.tellNetwork('connected');
  }

  private lose(): void {
    clearTimeout(this.timer);
    this.status = 'lost';
    this.raise('SDK_NOT_READY', undefined);
  }

  private tellNetwork(state: ImEvents['NET_STATE_CHANGE']['state']): void {
    this.network = state;
    this.raise('NET_STATE_CHANGE', { state });
  }
}
