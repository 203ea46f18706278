import type { SignallingState } from '../signalling/client';
import { GRACE_MS } from '../signalling/wire';
import type { ImError, ImEventName, ImEvents } from './contract';

type Raise = <Name extends ImEventName>(name: Name, data: ImEvents[Name]) => void;

/** Turns what happens to the connection into the events of the rooms, in the order that they rely on. */
export class Readiness {
  private status: 'due' | 'ready' | 'lost' = 'due';
  private network: ImEvents['NET_STATE_CHANGE']['state'] = 'connected';
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly raise: Raise) {}

  /** Rooms set their own state when the login resolves; only after that may they hear that all is ready. */
  loggedIn(): void {
    this.stop();
    this.timer = setTimeout(() => this.becomeReady(), 0);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.status = 'due';
  }

  /** The others have seen this member leave, however short the break was here: its rooms begin anew. */
  seatLost(): void {
    if (this.status === 'ready') this.lose();
  }

  connectionChanged(state: SignallingState, error?: ImError): void {
    if (state === 'connecting') return this.tellNetwork(state);
    clearTimeout(this.timer);
    if (state === 'disconnected') {
      // Others notice a member's absence after the same time.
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
