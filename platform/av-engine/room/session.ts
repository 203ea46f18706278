import { SignallingClient, type SignallingState } from '../../signalling/client';
import { LeaveReason, RoleType } from '../constants';
import { ENGINE_ERRORS, messageOf } from '../errors';
import type { MediaRoomOptions } from '../media-room';
import {
  AV_PATH,
  MEDIA_KINDS,
  type AvPushes,
  type AvRequests,
  type EnterAnswer,
  type EnterRequest,
  type PublishedState,
} from '../wire';
import type { Members } from './members';
import type { Outgoing } from './outgoing';

/** Ignores short gaps, as when a picture moves to another view. */
const GONE_AFTER_MS = 100;

interface RoomSessionOptions extends Omit<MediaRoomOptions, 'onTrack'> {
  /** "http://127.0.0.1:1234" */
  address: string;
  outgoing: Outgoing;
  members: Members;
  onEntered(answer: EnterAnswer): void;
  onLeft(): void;
}

type AnyPush = { [Event in keyof AvPushes]: [event: Event, data: AvPushes[Event]] }[keyof AvPushes];
type AnyRequest = { [Op in keyof AvRequests]: [op: Op, data: AvRequests[Op]] }[keyof AvRequests];

/** The connection to the hub: entering a room, staying through broken connections, leaving. */
export class RoomSession {
  private client: SignallingClient | undefined;
  private entry: EnterRequest | undefined;
  /** The hub's time of the latest login that was no return. */
  private since = 0;
  private entered = false;
  private told = '';
  private goneTimer: ReturnType<typeof setTimeout> | undefined;
  private waiting: AnyRequest[] = [];

  constructor(private readonly options: RoomSessionOptions) {}

  get isEntered(): boolean {
    return this.entered;
  }

  get isConnected(): boolean {
    return this.entered && this.client?.connected === true;
  }

  async enter(entry: EnterRequest, returns = false): Promise<void> {
    const { address, events, members } = this.options;
    this.close();
    if (!returns) this.since = 0;
    this.entry = entry;
    const started = performance.now();
    const client = new SignallingClient({
      address: address.replace(/^http/, 'ws') + AV_PATH,
      greeting: () => ({ op: 'enter', data: entry }),
      onPush: (event, data) => this.receive([event, data] as AnyPush),
      onGreeted: (answer: EnterAnswer, resumed) => {
        if (this.client !== client) return;
        if (!this.entered) {
          this.entered = true;
          events.emit('onEnterRoom', Math.max(1, Math.round(performance.now() - started)));
        }
        if (this.client !== client) return;
        // A hub that no longer knows this client gets the rest anew from `begin`. Old commands are void: mouse
        // clicks of minutes ago would hit whatever is on the screen now.
        const waiting = this.waiting.splice(0).filter(([op]) => resumed || op === 'role');
        for (const [op, data] of waiting) this.request(op, data);
        if (!resumed) this.begin(answer);
      },
      onState: (state) => this.stateChanged(state),
      since: this.since,
    });
    this.client = client;
    try {
      await members.prepare();
      if (this.client === client) await client.open();
    } catch (error) {
      if (this.client !== client) return;
      this.close();
      events.emit('onError', ENGINE_ERRORS.enterRoom, messageOf(error));
      events.emit('onEnterRoom', ENGINE_ERRORS.enterRoom);
    }
  }

  /** Always answered, so that pages that close on it never hang after a failed entry. */
  exit(): void {
    this.close();
    this.options.events.emitLater('onExitRoom', LeaveReason.Left);
  }

  setRole(role: RoleType): void {
    const { events, outgoing } = this.options;
    if (this.entry) this.entry.role = role;
    this.request('role', { role });
    outgoing.setAllowed(role !== RoleType.TRTCRoleAudience);
    this.tell(outgoing.state());
    events.emitLater('onSwitchRole', 0, '');
  }

  /** Publishes new tracks at once, and missing ones only when they stay missing for a moment. */
  announce(): void {
    if (!this.entered) return;
    clearTimeout(this.goneTimer);
    const state = this.options.outgoing.state();
    const before: Partial<PublishedState> = JSON.parse(this.told || '{}');
    const withMissing = { ...state };
    for (const kind of MEDIA_KINDS) withMissing[kind] = before[kind] ? 1 : state[kind];
    this.tell(withMissing);
    this.goneTimer = setTimeout(() => this.tell(this.options.outgoing.state()), GONE_AFTER_MS);
  }

  /** Queued while there is no connection; false outside a room. */
  request<Op extends keyof AvRequests>(op: Op, data: AvRequests[Op]): boolean {
    const { client } = this;
    if (!client) return false;
    if (!client.connected) {
      this.waiting.push([op, data] as AnyRequest);
      return true;
    }
    client.request(op, data, { lasts: true }).catch((error) => {
      // After leaving, a failed request no longer matters.
      if (this.client === client) console.warn(`The hub did not take "${op}"`, error);
    });
    return true;
  }

  /** Milliseconds to the hub and back. */
  async roundTrip(): Promise<number> {
    const started = performance.now();
    await this.client?.request('ping');
    return performance.now() - started;
  }

  close(): void {
    clearTimeout(this.goneTimer);
    this.since = this.client?.since ?? this.since;
    this.client?.close();
    this.client = undefined;
    this.entered = false;
    this.told = '';
    this.waiting = [];
    this.options.members.clear();
    this.options.onLeft();
  }

  /** Tells a hub that knows nothing of this client, or no longer. */
  private begin(answer: EnterAnswer): void {
    this.told = '';
    this.options.onEntered(answer);
    this.options.members.meet(answer);
    this.announce();
  }

  private tell(state: PublishedState): void {
    const text = JSON.stringify(state);
    if (text === this.told) return;
    this.told = text;
    this.request('state', state);
  }

  private stateChanged(state: SignallingState): void {
    const { events } = this.options;
    if (state === 'disconnected') events.emit('onConnectionLost');
    else if (state === 'connecting') events.emit('onTryToReconnect');
    else if (state === 'connected') events.emit('onConnectionRecovery');
    else {
      this.close();
      if (state === 'refused')
        events.emit('onError', ENGINE_ERRORS.enterRoom, 'The room no longer lets us in');
      events.emit('onExitRoom', LeaveReason.Removed);
    }
  }

  private receive(push: AnyPush): void {
    const { members, events, onTestSources } = this.options;
    const [event, data] = push;
    if (event === 'entered') members.entered(data);
    else if (event === 'left') members.left(data);
    else if (event === 'state') members.stateChanged(data);
    else if (event === 'want') members.wanted(data);
    else if (event === 'signal') members.signalled(data);
    else if (event === 'command') {
      events.emit('onRecvCustomCmdMsg', data.userId, data.cmdId, data.seq, data.text);
    } else if (event === 'raise') events.emit(data.event as 'onError', ...(data.args as [number, string]));
    else if (event === 'sources') onTestSources(data.list ?? undefined);
  }
}
