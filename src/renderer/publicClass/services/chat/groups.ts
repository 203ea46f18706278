import type { Cloud } from '@foundation/cloud';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { ImClient, ImError, ImEvent, ImEventName, ImMessage } from '@platform/im/contract';
import type { ImState } from '../contract';
import type { RoomOptions } from '../room-options';

const ALREADY_JOINED = [10013, -12];
const RETRY_PAUSE_MS = 2000;
const LONGEST_RETRY_PAUSE_MS = 20_000;

interface GroupEvents {
  joined: [];
  lost: [];
  replaced: [];
  messages: [messages: ImMessage[]];
}

/** The two groups of a live: the teachers', and the viewers' with everybody in it. */
export class LiveGroups extends TinyEventEmitter<GroupEvents> {
  state: ImState = 'init';
  client: ImClient | undefined;
  private room: Pick<RoomOptions, 'userId' | 'roomId' | 'groupId'> = { userId: '', roomId: '', groupId: '' };
  private failures = 0;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly handlers: [name: ImEventName, handler: (event: never) => void][] = [
    ['SDK_READY', () => void this.joinBoth()],
    ['SDK_NOT_READY', () => this.lose()],
    ['MESSAGE_RECEIVED', ({ data }: ImEvent<'MESSAGE_RECEIVED'>) => this.emit('messages', data)],
    [
      'KICKED_OUT',
      () => {
        tell('tim_sdk_kicked_out');
        this.emit('replaced');
      },
    ],
    [
      'ERROR',
      ({ data }: ImEvent<'ERROR'>) => {
        tell('tim_error', { api_code: data.code, api_msg: data.message });
        // With both groups joined, messages still come and go.
        if (this.state !== 'joined') this.state = 'error';
      },
    ],
    [
      'NET_STATE_CHANGE',
      ({ data: { state } }: ImEvent<'NET_STATE_CHANGE'>) => {
        tell(`tim_state_${state}`, { api_msg: state });
        if (state === 'connected' && this.state === 'notReady') this.emit('lost');
      },
    ],
  ];

  constructor(private readonly cloud: Pick<Cloud, 'createImClient'>) {
    super();
  }

  async enter(options: RoomOptions): Promise<void> {
    this.room = options;
    this.client = await this.cloud.createImClient({
      SDKAppID: options.sdkInfo.sdkAppId,
      unlimitedAVChatRoom: true,
    });
    for (const [name, handler] of this.handlers) this.client.on(name, handler as () => void);
    await this.login(options.sdkInfo.userSig);
  }

  async login(userSig: string): Promise<void> {
    clearTimeout(this.retryTimer);
    try {
      await this.client?.login({ userID: this.room.userId, userSig });
      if (this.state !== 'joined' && this.state !== 'ready') this.state = 'login';
    } catch (error) {
      tell('tim_login_failure', { error });
      // A client that has been refused doesn't come back by itself.
      this.tryAgain(() => this.emit('lost'));
      throw error;
    }
  }

  private tryAgain(step: () => void): void {
    if (this.state === 'logout') return;
    this.failures += 1;
    const pause = Math.min(LONGEST_RETRY_PAUSE_MS, this.failures * RETRY_PAUSE_MS);
    this.retryTimer = setTimeout(step, pause);
  }

  private async joinBoth(): Promise<void> {
    clearTimeout(this.retryTimer);
    this.state = 'ready';
    tell('tim_login_success');
    try {
      await Promise.all([this.join(this.room.roomId), this.join(this.room.groupId)]);
    } catch (error) {
      tell('tim_join_group_failure', { error });
      this.tryAgain(() => void (this.state === 'ready' && this.joinBoth()));
      return;
    }
    this.failures = 0;
    tell('tim_join_group_success');
    this.state = 'joined';
    this.emit('joined');
  }

  private async join(groupID: string): Promise<void> {
    try {
      const { data } = await this.client!.joinGroup({ groupID, type: 'GRP_AVCHATROOM' });
      if (data.status === 'JOIN_STATUS_WAIT_APPROVAL') throw new Error('The group wants to approve members');
    } catch (error) {
      if (!ALREADY_JOINED.includes((error as ImError).code)) throw error;
    }
  }

  private lose(): void {
    if (this.state === 'logout') return;
    this.state = 'notReady';
    tell('tim_sdk_not_ready');
    this.emit('lost');
  }

  quit(): void {
    for (const id of [this.room.roomId, this.room.groupId]) this.client?.quitGroup(id).catch(() => {});
  }

  /** Never rejects: the closing of the room goes on. */
  async logout(): Promise<void> {
    this.state = 'logout';
    clearTimeout(this.retryTimer);
    for (const [name, handler] of this.handlers) this.client?.off(name, handler as () => void);
    await this.client?.logout().catch(() => {});
  }

  /** Settles after a second try: a moment's trouble is no failure. */
  async send(message: ImMessage): Promise<void> {
    try {
      await this.client!.sendMessage(message);
    } catch (error) {
      const { code } = error as ImError;
      tell(code === 10023 ? 'tim_msg_limit_exceed' : 'tim_msg_error', { error });
      await this.client!.resendMessage(message);
    }
  }
}

function tell(key: string, details: { error?: unknown; api_code?: number; api_msg?: string } = {}): void {
  publicClassReport({ key, topic: 'startLive:im', ...details });
}
