import type { ImClient, ImError, ImEventName, ImEvents, ImHandler, ImMessage } from '@platform/im/contract';
import { TinyEventEmitter } from '../utilities/emitter';
import { RetryTimer } from '../utilities/retry-timer';
import type { Cloud } from './contract';

/** The join failed because the user is in the group already. */
const ALREADY_JOINED = [10013, -12];

interface GroupEntryEvents {
  /** Logged in, and on the way into the groups. */
  ready: [];
  /** In all groups. */
  joined: [];
  /** Out of them; the service looks for a connection by itself. */
  lost: [];
  /** What has failed is tried again. */
  failed: [step: 'login' | 'join' | 'service', error: ImError];
  /** One group couldn't be joined, be it that the user is in it already. */
  groupFailed: [error: ImError];
  /** The network is back, and joining is tried again at once. */
  rejoining: [];
  /** The user should be logged in once more, with a new signature. */
  loginDue: [];
  /** He has logged in with another client; nothing follows. */
  replaced: [];
  messages: [messages: ImMessage[]];
  network: [state: ImEvents['NET_STATE_CHANGE']['state']];
}

/** Gives a signature; undefined when no login is needed any more. */
export type LoginSign = () => string | Promise<string | undefined>;

interface Account {
  userId: string;
  groupIds: string[];
  sdkAppId: number;
}

/** Brings this client into a room's groups of the messaging service, and back into them, until it leaves. */
export class GroupEntry extends TinyEventEmitter<GroupEntryEvents> {
  state: 'init' | 'login' | 'ready' | 'joined' | 'notReady' | 'error' | 'logout' = 'init';
  client: ImClient | undefined;
  private account: Account = { userId: '', groupIds: [], sdkAppId: 0 };
  private readonly retry = new RetryTimer();
  private readonly handlers: { [Name in keyof ImEvents]: ImHandler<Name> } = {
    SDK_READY: () => void this.join(),
    SDK_NOT_READY: () => {
      this.state = 'notReady';
      this.emit('lost');
    },
    MESSAGE_RECEIVED: ({ data }) => this.emit('messages', data),
    KICKED_OUT: () => {
      this.retry.stop();
      this.emit('replaced');
    },
    ERROR: ({ data }) => {
      // In the groups, messages still come and go.
      if (this.state !== 'joined') this.state = 'error';
      this.fail('service', data, () => this.emit('loginDue'));
    },
    NET_STATE_CHANGE: ({ data: { state } }) => {
      this.emit('network', state);
      if (state !== 'connected') return;
      if (this.state === 'ready' && this.retry.isPlanned) this.emit('rejoining');
      this.retry.hurry();
    },
  };

  constructor(private readonly cloud: Pick<Cloud, 'createImClient'>) {
    super();
  }

  async open(account: Account): Promise<void> {
    this.account = account;
    this.client = await this.cloud.createImClient({
      SDKAppID: account.sdkAppId,
      unlimitedAVChatRoom: true,
    });
    for (const [name, handler] of this.subscriptions()) this.client.on(name, handler);
  }

  private subscriptions() {
    return Object.entries(this.handlers) as [ImEventName, ImHandler<ImEventName>][];
  }

  /** Rejects when it fails; another one is due later. */
  async login(sign: LoginSign): Promise<void> {
    this.retry.stop();
    try {
      const userSig = await sign();
      if (userSig === undefined || this.state === 'logout') return;
      await this.client?.login({ userID: this.account.userId, userSig });
      if (this.state !== 'joined' && this.state !== 'ready') this.state = 'login';
    } catch (error) {
      // The client comes back by itself only to a connection that once stood.
      this.fail('login', error as ImError, () => this.emit('loginDue'));
      throw error;
    }
  }

  private fail(step: GroupEntryEvents['failed'][0], error: ImError, goOn: () => void): void {
    this.emit('failed', step, error);
    if (this.state !== 'logout') this.retry.plan(goOn);
  }

  private async join(): Promise<void> {
    this.retry.stop();
    this.state = 'ready';
    this.emit('ready');
    try {
      await Promise.all(this.account.groupIds.map((id) => this.joinGroup(id)));
    } catch (error) {
      this.fail('join', error as ImError, () => void (this.state === 'ready' && this.join()));
      return;
    }
    // Left or lost meanwhile.
    if (this.state !== 'ready') return;
    this.retry.reset();
    this.state = 'joined';
    this.emit('joined');
  }

  private async joinGroup(groupID: string): Promise<void> {
    try {
      const { data } = await this.client!.joinGroup({ groupID, type: 'GRP_AVCHATROOM' });
      if (data.status === 'JOIN_STATUS_WAIT_APPROVAL') throw new Error('The group wants to approve members');
    } catch (error) {
      this.emit('groupFailed', error as ImError);
      if (!ALREADY_JOINED.includes((error as ImError).code)) throw error;
    }
  }

  async quit(): Promise<void> {
    await Promise.all(this.account.groupIds.map((id) => this.client?.quitGroup(id)));
  }

  /** For good. */
  async logout(): Promise<void> {
    this.state = 'logout';
    this.retry.stop();
    for (const [name, handler] of this.subscriptions()) this.client?.off(name, handler);
    await this.client?.logout();
  }
}
