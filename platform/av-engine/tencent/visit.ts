import type { Scene } from 'trtc-sdk-v5';
import { AppScene, LeaveReason } from '../constants';
import { ENGINE_ERRORS } from '../errors';
import type { RoomFigures } from '../media-room';
import type { EnterRequest } from '../wire';
import { noteFailure, reasonOf } from './failures';
import { Incoming, type IncomingOptions } from './incoming';
import { Reports } from './reports';
import { roleName, Stage, type StageOptions } from './stage';

/** The SDK itself tries for ever. */
const ENTRY_LIMIT_MS = 15_000;

/** Where the SDK's statistics go. */
const NOWHERE = 'data:,';

const CONNECTION_EVENTS: Record<string, 'onConnectionLost' | 'onTryToReconnect' | 'onConnectionRecovery'> = {
  DISCONNECTED: 'onConnectionLost',
  CONNECTING: 'onTryToReconnect',
  CONNECTED: 'onConnectionRecovery',
};

/** After these the SDK stays in the room: devices, decoders, a firewall that it still tries to pass. */
const PASSING_ERRORS = [5308, 5309, 5501, 5507, 5508];

interface VisitOptions extends IncomingOptions, StageOptions {
  /** The room was entered before and lost: the others hear of the connection, not of an entry. */
  isReturn: boolean;
  /** The cloud has not let us in, or no longer does. */
  onEnd(): void;
  /** The connection has ended for good, or a return has failed. */
  onLost(): void;
}

/** One stay in a room, from the wish to enter on, with an SDK client of its own. */
export class Visit {
  readonly incoming: Incoming;
  readonly stage: Stage;
  readonly reports: Reports;
  private joining: Promise<void> | undefined;
  private state: 'entering' | 'entered' | 'left' = 'entering';
  private isConnected = false;

  constructor(private readonly options: VisitOptions) {
    this.incoming = new Incoming(options);
    this.stage = new Stage(options);
    this.reports = new Reports(options.client);
    this.follow();
  }

  /** Waits until the visits before have ended: two at once would drive each other out. */
  async enter(before: Promise<unknown>): Promise<void> {
    const started = performance.now();
    const limit = setTimeout(() => this.refused('no answer in time'), ENTRY_LIMIT_MS);
    try {
      await before;
      if (this.state === 'left') return;
      this.joining = this.join(this.options.entry);
      await this.joining;
    } catch (error) {
      return this.refused(reasonOf(error));
    } finally {
      clearTimeout(limit);
    }
    if (this.state !== 'entering') return;
    this.state = 'entered';
    this.isConnected = true;
    this.stage.open();
    const { events, isReturn } = this.options;
    if (isReturn) events.emit('onConnectionRecovery');
    else events.emit('onEnterRoom', Math.max(1, Math.round(performance.now() - started)));
  }

  /** False also while disconnected, when the SDK would drop the command without a word. */
  sendCommand(cmdId: number, text: string): boolean {
    return this.isConnected && this.stage.sendCommand(cmdId, text);
  }

  figures(): RoomFigures | undefined {
    if (this.state !== 'entered' && !this.options.isReturn) return undefined;
    return { ...this.reports.figures(), isConnected: this.isConnected };
  }

  /** Raises no events. Done when the cloud knows that we are gone. */
  async leave(): Promise<void> {
    const { client } = this.options;
    const wasEntered = this.state === 'entered';
    this.state = 'left';
    client.off('*', undefined as never);
    this.stage.close();
    this.incoming.clear();
    try {
      if (wasEntered) await client.exitRoom();
      // `destroy` also breaks off an entry that is under way.
      client.destroy();
      await this.joining;
    } catch (error) {
      if (wasEntered) noteFailure('Room not left in order', error);
    }
  }

  private join({ appId: sdkAppId, roomId, userId, userSig, scene, role }: EnterRequest): Promise<void> {
    const { client } = this.options;
    // The engine plays all sound itself, on the speaker and at the volume that the user has chosen.
    client.setRemoteAudioVolume('*', 0);
    return client.enterRoom({
      sdkAppId,
      roomId,
      userId,
      userSig,
      // A call takes up to 300 members: the operator makes larger classes live scenes.
      scene: (scene === AppScene.TRTCAppSceneLIVE ? 'live' : 'rtc') as Scene,
      role: roleName(role),
      autoReceiveAudio: false,
      enableAutoPlayDialog: false,
      proxy: { loggerProxy: NOWHERE },
    });
  }

  private refused(reason: string): void {
    if (this.state !== 'entering') return;
    const { events, isReturn, onEnd, onLost } = this.options;
    if (isReturn) {
      console.warn(`Not back in the room: ${reason}`);
      return onLost();
    }
    onEnd();
    events.emit('onError', ENGINE_ERRORS.enterRoom, `The room does not let us in: ${reason}`);
    events.emit('onEnterRoom', ENGINE_ERRORS.enterRoom);
  }

  private follow(): void {
    const { client, events, onEnd, onLost } = this.options;
    client.on('connection-state-changed', ({ state }) => {
      const name = CONNECTION_EVENTS[state];
      if (this.state !== 'entered' || !name) return;
      this.isConnected = state === 'CONNECTED';
      events.emit(name);
    });
    client.on('custom-message', ({ userId, cmdId, seq, data }) =>
      events.emit('onRecvCustomCmdMsg', userId, cmdId, seq, new TextDecoder().decode(data)),
    );
    client.on('kicked-out', () => {
      onEnd();
      events.emit('onExitRoom', LeaveReason.Removed);
    });
    client.on('error', (error) => {
      noteFailure('Audio and video', error);
      if (this.state !== 'entered' || PASSING_ERRORS.includes(error.extraCode ?? 0)) return;
      if (this.isConnected) events.emit('onConnectionLost');
      this.incoming.lose();
      // A listener may have left the room.
      if (this.state === 'entered') onLost();
    });
  }
}
