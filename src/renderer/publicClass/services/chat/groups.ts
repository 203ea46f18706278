/*
 * Keeps one login for both groups of a live and turns the events of its GroupEntry into joined,
 * lost, replaced and messages, with reports along the way. enter must come first: it opens the
 * entry with both group ids, then logs in, and send relies on the client being there. Failures of
 * quit and logout are merely traced, while a second failed send reaches the caller.
 */
import type { Cloud } from '@foundation/cloud';
import { GroupEntry, type LoginSign } from '@foundation/cloud/group-entry';
import { leaveTrace } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { ImClient, ImError, ImMessage } from '@platform/im/contract';
import type { ImState } from '../contract';
import type { RoomOptions } from '../room-options';

interface GroupEvents {
  joined: [];
  lost: [];
  replaced: [];
  messages: [messages: ImMessage[]];
}

/** The two groups of a live: the teachers', and the viewers' with everybody in it. */
export class LiveGroups extends TinyEventEmitter<GroupEvents> {
  private readonly entry: GroupEntry;

  constructor(cloud: Pick<Cloud, 'createImClient'>) {
    super();
    const entry = new GroupEntry(cloud);
    this.entry = entry;
    entry.on('ready', () => tell('tim_login_success'));
    entry.on('joined', () => {
      tell('tim_join_group_success');
      this.emit('joined');
    });
    entry.on('lost', () => {
      tell('tim_sdk_not_ready');
      this.emit('lost');
    });
    entry.on('failed', (step, error) => {
      if (step === 'service') tell('tim_error', { api_code: error.code, api_msg: error.message });
      else tell(step === 'login' ? 'tim_login_failure' : 'tim_join_group_failure', { error });
    });
    // Listeners hear a due login as a loss too, but no report is made of it.
    entry.on('loginDue', () => this.emit('lost'));
    entry.on('replaced', () => {
      tell('tim_sdk_kicked_out');
      this.emit('replaced');
    });
    entry.on('messages', (messages) => this.emit('messages', messages));
    entry.on('network', (state) => {
      tell(`tim_state_${state}`, { api_msg: state });
      // The network can return while the login is still down, and listeners are then told of a
      // loss although the connection stands.
      if (state === 'connected' && this.state === 'notReady') this.emit('lost');
    });
  }

  get state(): ImState {
    return this.entry.state;
  }

  get client(): ImClient | undefined {
    return this.entry.client;
  }

  async enter({ userId, roomId, groupId, sdkInfo }: RoomOptions): Promise<void> {
    await this.entry.open({ userId, groupIds: [roomId, groupId], sdkAppId: sdkInfo.sdkAppId });
    // The signature is read when the entry asks for it, not when enter is called.
    await this.login(() => sdkInfo.userSig);
  }

  login(sign: LoginSign): Promise<void> {
    return this.entry.login(sign);
  }

  quit(): void {
    this.entry.quit().catch(leaveTrace);
  }

  /** Never rejects: the closing of the room goes on. */
  async logout(): Promise<void> {
    await this.entry.logout().catch(leaveTrace);
  }

  /** Settles after a second try: a moment's trouble is no failure. */
  async send(message: ImMessage): Promise<void> {
    try {
      await this.client!.sendMessage(message);
    } catch (error) {
      // The code merely chooses the report's key: whatever it is, the same message is sent again
      // at once, and a second error rejects.
      const { code } = error as ImError;
      tell(code === 10023 ? 'tim_msg_limit_exceed' : 'tim_msg_error', { error });
      await this.client!.resendMessage(message);
    }
  }
}

function tell(key: string, details: { error?: unknown; api_code?: number; api_msg?: string } = {}): void {
  publicClassReport({ key, topic: 'startLive:im', ...details });
}
