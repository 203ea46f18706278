import TencentCloudChat, { type ChatSDK, type Message } from '@tencentcloud/chat';
import TIMUploadPlugin from 'tim-upload-plugin';
import { noNetwork, SignallingError } from '../../signalling/requests';
import { ERROR_CODES } from '../../signalling/wire';
import type {
  ImClient,
  ImEventName,
  ImEvents,
  ImHandler,
  ImMessage,
  ImProfile,
  ImResult,
  JoinStatus,
  MessageOf,
} from '../contract';
import { ImEventList } from '../events';
import { Readiness } from '../readiness';
import { IM_ERROR_CODES } from '../wire';
import { failureOf, within } from './failure';
import { CONVERSATIONS, fromSdk, PRIORITIES } from './messages';

type First<Name extends keyof ImClient> = Parameters<ImClient[Name]>[0];

const { EVENT, TYPES } = TencentCloudChat;

/** The SDK itself tries for 90 s. */
const LOGIN_LIMIT_MS = 15_000;
const SILENT = 4;

const JOIN_STATUS: Record<string, JoinStatus> = {
  [TYPES.JOIN_STATUS_SUCCESS]: 'JOIN_STATUS_SUCCESS',
  [TYPES.JOIN_STATUS_ALREADY_IN_GROUP]: 'JOIN_STATUS_ALREADY_IN_GROUP',
  [TYPES.JOIN_STATUS_WAIT_APPROVAL]: 'JOIN_STATUS_WAIT_APPROVAL',
};

const done = <Data>(data: Data): ImResult<Data> => ({ code: 0, data });

/** `ImClient` on the SDK of Tencent Cloud's messaging service. */
export class TencentImClient implements ImClient {
  private readonly events = new ImEventList();
  private readonly readiness = new Readiness((name, data) => {
    if (name === 'SDK_READY') this.canCreate = true;
    this.raise(name, data);
  });
  private readonly outgoing = new WeakMap<ImMessage, Message>();
  private sdk: ChatSDK | undefined;
  private userId = '';
  private isLoggedIn = false;
  private canCreate = false;
  private isConnected = true;
  /** Resolves when a broken connection stands again. */
  private connection = Promise.resolve();
  private reconnected = () => {};
  /** The SDK gives out an object that is being closed, too. */
  private closing: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly appId: number,
    private readonly server: string | undefined,
  ) {}

  /** Nothing to register: the plugin that uploads files is part of this client. */
  registerPlugin(): void {}

  on<Name extends ImEventName>(name: Name, handler: ImHandler<Name>, context?: unknown): void {
    this.events.add(name, handler, context);
  }

  off<Name extends ImEventName>(name: Name, handler: ImHandler<Name>, context?: unknown): void {
    this.events.remove(name, handler, context);
  }

  async login({ userID, userSig }: First<'login'>) {
    if (this.userId !== userID) this.close();
    this.userId = userID;
    try {
      await within(LOGIN_LIMIT_MS, this.enter({ userID, userSig }));
    } catch (error) {
      if (!this.isLoggedIn) this.close();
      throw failureOf(error as SignallingError);
    }
    this.isLoggedIn = true;
    if (this.sdk?.isReady()) this.readiness.loggedIn();
    return done({});
  }

  /** The SDK takes a second login for done, also when it has no connection. */
  private async enter(account: First<'login'>): Promise<void> {
    await this.closing;
    this.sdk ??= this.open();
    await this.sdk.login(account);
    await this.connection;
  }

  async logout() {
    const { isConnected } = this;
    this.close();
    if (isConnected) await this.closing;
    return done({});
  }

  async joinGroup({ groupID }: First<'joinGroup'>) {
    const { data } = await this.ask((sdk) => sdk.joinGroup({ groupID, type: TYPES.GRP_AVCHATROOM }));
    return done({ status: JOIN_STATUS[data.status]! });
  }

  async quitGroup(groupID: string) {
    await this.ask((sdk) => sdk.quitGroup(groupID));
    return done({});
  }

  createTextMessage(message: First<'createTextMessage'>) {
    return this.create('createTextMessage', message) as MessageOf<'TIMTextElem'>;
  }

  createCustomMessage(message: First<'createCustomMessage'>) {
    return this.create('createCustomMessage', message) as MessageOf<'TIMCustomElem'>;
  }

  createFileMessage(message: First<'createFileMessage'>) {
    return this.create('createFileMessage', message) as MessageOf<'TIMFileElem'>;
  }

  private create(
    operation: 'createTextMessage' | 'createCustomMessage' | 'createFileMessage',
    { conversationType, priority = 'MSG_PRIORITY_NORMAL', payload, ...message }: First<typeof operation>,
  ): ImMessage {
    if (!this.canCreate) throw notReady();
    const created = this.sdk![operation]({
      ...message,
      // The SDK writes into it.
      payload: { ...payload },
      conversationType: CONVERSATIONS[conversationType],
      priority: PRIORITIES[priority],
    });
    const result = fromSdk(created)!;
    this.outgoing.set(result, created);
    return result;
  }

  sendMessage(message: ImMessage) {
    return this.send('sendMessage', message);
  }

  resendMessage(message: ImMessage) {
    return this.send('resendMessage', message);
  }

  async revokeMessage(message: ImMessage) {
    await this.ask((sdk) => sdk.revokeMessage(this.created(message)));
    return done({});
  }

  private async send(operation: 'sendMessage' | 'resendMessage', message: ImMessage) {
    // The SDK would keep it and send it when the connection is back, when it may mean harm.
    if (!this.isConnected) throw noNetwork();
    const { data } = await this.ask((sdk) => sdk[operation](this.created(message)));
    message.time = data.message.time;
    return done({ message });
  }

  private created(message: ImMessage): Message {
    const created = this.outgoing.get(message);
    if (created) return created;
    throw new SignallingError(IM_ERROR_CODES.badMessage, 'This message was not created here');
  }

  async updateMyProfile({ nick, avatar, role }: First<'updateMyProfile'>) {
    const changes = Object.entries({ nick, avatar, role }).filter(([, value]) => value !== undefined);
    const { data } = await this.ask((sdk) => sdk.updateMyProfile(Object.fromEntries(changes)));
    return done(data as ImProfile);
  }

  async getMyProfile() {
    const { data } = await this.ask((sdk) => sdk.getMyProfile());
    return done(data as ImProfile);
  }

  /** The SDK raises an error event for calls that only come too early. */
  private async ask(operation: (sdk: ChatSDK) => Promise<any>): Promise<any> {
    if (!this.sdk?.isReady()) throw notReady();
    try {
      return await operation(this.sdk);
    } catch (error) {
      throw failureOf(error as SignallingError);
    }
  }

  private open(): ChatSDK {
    const options = { SDKAppID: this.appId, proxyServer: this.server?.replace(/^http/, 'ws') };
    // Without this option, which the SDK's types lack, joining a group leaves the others.
    const sdk = TencentCloudChat.create({ ...options, unlimitedAVChatRoom: true } as typeof options);
    sdk.setLogLevel(SILENT);
    sdk.registerPlugin({ 'tim-upload-plugin': TIMUploadPlugin });
    sdk.on(EVENT.SDK_READY, () => this.isLoggedIn && this.readiness.loggedIn());
    sdk.on(EVENT.MESSAGE_RECEIVED, ({ data }: { data: Message[] }) => {
      const messages = data.flatMap((message) => fromSdk(message) ?? []);
      if (messages.length > 0) this.raise('MESSAGE_RECEIVED', messages);
    });
    sdk.on(EVENT.NET_STATE_CHANGE, ({ data }: { data: ImEvents['NET_STATE_CHANGE'] }) =>
      this.follow(data.state),
    );
    sdk.on(EVENT.KICKED_OUT, ({ data }: { data: { type: string } }) => this.end(data.type));
    return sdk;
  }

  /** The SDK tells each of its attempts; rooms hear of one break, which the length decides on. */
  private follow(state: ImEvents['NET_STATE_CHANGE']['state']): void {
    const isConnected = state === 'connected';
    if (isConnected === this.isConnected) return;
    this.isConnected = isConnected;
    if (isConnected) {
      this.reconnected();
      this.readiness.connectionChanged('connected');
    } else {
      this.connection = new Promise((resolve) => (this.reconnected = resolve));
      this.readiness.connectionChanged('disconnected');
      this.readiness.connectionChanged('connecting');
    }
  }

  private end(reason: string): void {
    if (reason === TYPES.KICKED_OUT_USERSIG_EXPIRED) {
      const error = new SignallingError(ERROR_CODES.badSignature, 'The signature has expired');
      this.readiness.connectionChanged('refused', error);
    } else {
      this.raise('KICKED_OUT', undefined);
    }
    this.close();
  }

  private close(): void {
    this.isLoggedIn = false;
    this.canCreate = false;
    this.readiness.stop();
    if (this.sdk) this.closing = this.sdk.destroy().catch(() => {});
    this.sdk = undefined;
    this.reconnected();
    this.isConnected = true;
  }

  private raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): void {
    if (this.isLoggedIn) this.events.raise(name, data);
  }
}

const notReady = () =>
  new SignallingError(IM_ERROR_CODES.notLoggedIn, 'Nothing can be done before SDK_READY');
