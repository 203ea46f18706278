/*
 * Holds the role in the room and runs one sender per media kind, each with a callback that tells
 * it whether sending is allowed at that moment. Opening the stage and applying a role both end in
 * an update of all senders, because the answer depends on the open flag and the role together. A
 * role wished for before the room is entered is only noted, and opening applies it. Failures to
 * send media or to switch the role come out as engine events.
 */
import type { UserRole } from 'trtc-sdk-v5';
import { AppScene, RoleType } from '../constants';
import { ENGINE_ERRORS } from '../errors';
import type { EngineEventHub } from '../events';
import type { Outgoing } from '../room/outgoing';
import { settling } from '../settling';
import { MEDIA_KINDS, type EnterRequest, type MediaKind } from '../wire';
import { noteFailure, reasonOf } from './failures';
import type { RtcClient } from './sdk';
import { Sender } from './sender';

export interface StageOptions {
  client: RtcClient;
  entry: EnterRequest;
  events: EngineEventHub;
  outgoing: Outgoing;
}

const NOT_SENT = {
  audio: ENGINE_ERRORS.microphoneCannotOpen,
  video: ENGINE_ERRORS.cameraCannotOpen,
  screen: ENGINE_ERRORS.screenCannotStart,
};

/** Before a role that the cloud did not give is asked for again. */
const ROLE_PAUSE_MS = 3_000;

export const roleName = (role: number) =>
  (role === RoleType.TRTCRoleAudience ? 'audience' : 'anchor') as UserRole;

/** Our role in the room, and what we send while it allows that. */
export class Stage {
  private readonly senders: Record<MediaKind, Sender>;
  private isOpen = false;
  /**
   * The role in force. It starts as the one the room is entered with and changes only once a
   * switch has succeeded, so a failed switch leaves sending as it was.
   */
  private role: number;
  private wantedRole: number | undefined;
  private roleTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly applyRole = settling(() => this.switchRole());

  constructor(private readonly options: StageOptions) {
    const { client, entry, events, outgoing } = options;
    this.role = entry.role;
    const sender = (kind: MediaKind) => new Sender(kind, client, outgoing, () => this.isOnStage);
    this.senders = { audio: sender('audio'), video: sender('video'), sub: sender('sub') };
    client.on('publish-state-changed', ({ mediaType, reason, error }) => {
      if (reason === 'error') events.emit('onError', NOT_SENT[mediaType], `Not sent: ${reasonOf(error)}`);
    });
  }

  private get isOnStage(): boolean {
    return this.isOpen && this.role !== RoleType.TRTCRoleAudience;
  }

  /** The room is entered. */
  open(): void {
    // Must come before publishAll, since the senders' check reads this flag.
    this.isOpen = true;
    this.publishAll();
    if (this.wantedRole !== undefined) void this.applyRole();
  }

  close(): void {
    this.isOpen = false;
    // A retry still waiting would otherwise ask for a role after the room is left.
    clearTimeout(this.roleTimer);
    MEDIA_KINDS.forEach((kind) => this.senders[kind].close());
  }

  /** Answered as soon as the room is entered. */
  setRole(role: RoleType): void {
    this.wantedRole = role;
    if (this.isOpen) void this.applyRole();
  }

  publish(kind: MediaKind): void {
    void this.senders[kind].update();
  }

  sendCommand(cmdId: number, text: string): boolean {
    if (!this.isOnStage) return false;
    try {
      this.options.client.sendCustomMessage({ cmdId, data: new TextEncoder().encode(text).buffer });
      return true;
    } catch (error) {
      noteFailure('Command not sent', error);
      return false;
    }
  }

  private publishAll(): void {
    MEDIA_KINDS.forEach((kind) => this.publish(kind));
  }

  /** Only the live scene has an audience for the cloud; in a call it is up to us to send nothing. */
  private async switchRole(): Promise<void> {
    clearTimeout(this.roleTimer);
    const { client, entry, events } = this.options;
    const { role, wantedRole = role } = this;
    try {
      const isLive = entry.scene === AppScene.TRTCAppSceneLIVE;
      // In a call, or when the wished role is already held, the cloud is not asked, yet the
      // senders are updated and success is reported all the same.
      if (isLive && wantedRole !== role) await client.switchRole(roleName(wantedRole));
      this.role = wantedRole;
      this.publishAll();
      events.emitLater('onSwitchRole', 0, '');
    } catch (error) {
      // A failure after close is no news: neither an event nor a retry follows.
      if (!this.isOpen) return;
      events.emitLater('onSwitchRole', ENGINE_ERRORS.enterRoom, `Role not switched: ${reasonOf(error)}`);
      // The retry reads wantedRole afresh, so a role set during the 3 seconds wins.
      this.roleTimer = setTimeout(() => void this.applyRole(), ROLE_PAUSE_MS);
    }
  }
}
