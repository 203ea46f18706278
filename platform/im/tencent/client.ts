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
import { createMessage } from '../messages';
import { Readiness } from '../readiness';
import { IM_ERROR_CODES } from '../wire';
import { failureOf, within } from './limits';
import { fromSdk, newIdentity, toSdk } from './messages';

type First<Name extends keyof ImClient> = Parameters<ImClient[Name]>[0];
type OutgoingFile = Pick<First<'createFileMessage'>, 'payload' | 'onProgress'>;
type NetState = ImEvents['NET_STATE_CHANGE']['state'];

const { EVENT, TYPES } = TencentCloudChat;

const LOGIN_LIMIT_MS = 15_000;
const RECONNECT_MS = 2_000;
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
  private readonly files = new WeakMap<ImMessage, OutgoingFile>();
  private sdk: ChatSDK | undefined;
  private profile: ImProfile = { userID: '', nick: '', avatar: '', role: 0 };
  private isLoggedIn = false;
  private canCreate = false;
  private isConnected = true;
  private reconnectTimer: ReturnType<typeof setInterval> | undefined;
  /** Resolves when a broken connection stands again. */
  private connection = Promise.resolve();
  private reconnected = () => {};
  private refuseLogin = () => {};
  /** The SDK gives out an object once more while it is being closed. */
  private closing = Promise.resolve();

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

  async login(account: First<'login'>) {
    if (this.profile.userID !== account.userID) {
      this.forget();
      this.profile = { userID: account.userID, nick: '', avatar: '', role: 0 };
    }
    try {
      await within(LOGIN_LIMIT_MS, this.enter(account));
    } catch (error) {
      // The SDK would go on trying for 90 s and refuse another login meanwhile.
      if (!this.sdk?.isReady()) this.close();
      throw failureOf(error as SignallingError);
    }
    this.isLoggedIn = true;
    if (this.sdk?.isReady()) this.readiness.loggedIn();
    return done({});
  }

  private async enter(account: First<'login'>): Promise<void> {
    await this.closing;
    this.sdk ??= this.open();
    const refusal = new Promise<never>((_resolve, reject) => (this.refuseLogin = () => reject(noNetwork())));
    await Promise.race([this.sdk.login(account), refusal]);
    // A second login the SDK takes for done, also without a connection.
    await this.connection;
  }

  async logout() {
    const { isConnected } = this;
    this.forget();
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

  createTextMessage({ payload, ...target }: First<'createTextMessage'>) {
    return this.create('TIMTextElem', target, { text: payload.text });
  }

  createCustomMessage({ payload, ...target }: First<'createCustomMessage'>) {
    const { data, description, extension } = payload;
    return this.create('TIMCustomElem', target, { data, description, extension });
  }

  createFileMessage({ payload, onProgress, ...target }: First<'createFileMessage'>) {
    const { name, size } = payload.file;
    const message = this.create('TIMFileElem', target, { fileName: name, fileSize: size, fileUrl: '' });
    this.files.set(message, { payload, onProgress });
    return message;
  }

  /** Without the SDK, which makes none once the signature has expired; rooms have a second channel for them. */
  private create<Type extends 'TIMTextElem' | 'TIMCustomElem' | 'TIMFileElem'>(
    type: Type,
    target: Parameters<typeof createMessage<Type>>[2],
    payload: MessageOf<Type>['payload'],
  ): MessageOf<Type> {
    if (!this.canCreate) throw notReady();
    const message = createMessage(type, this.profile, target, payload);
    return Object.assign(message, { ID: newIdentity(this.profile.userID) });
  }

  async sendMessage(message: ImMessage) {
    // The SDK would keep it and send it when the connection is back, perhaps after the class.
    if (!this.isConnected) throw noNetwork();
    const { data } = await this.ask((sdk) => sdk.sendMessage(toSdk(sdk, message, this.files.get(message))));
    message.time = data.message.time;
    if (message.type === 'TIMFileElem') message.payload.fileUrl = data.message.payload.fileUrl;
    return done({ message });
  }

  resendMessage(message: ImMessage) {
    return this.sendMessage(message);
  }

  async revokeMessage(): Promise<never> {
    throw new SignallingError(IM_ERROR_CODES.cannotRevoke, 'Rooms take messages back by another message');
  }

  async updateMyProfile({ nick, avatar, role }: First<'updateMyProfile'>) {
    const changes = Object.entries({ nick, avatar, role }).filter(([, value]) => value !== undefined);
    return this.keepProfile(await this.ask((sdk) => sdk.updateMyProfile(Object.fromEntries(changes))));
  }

  async getMyProfile() {
    return this.keepProfile(await this.ask((sdk) => sdk.getMyProfile()));
  }

  private keepProfile({ data: { userID, nick, avatar, role } }: { data: ImProfile }) {
    this.profile = { userID, nick, avatar, role };
    return done(this.profile);
  }

  /** The SDK raises an error event for each call that only comes too early. */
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
    // Without this option, which the SDK's types lack, joining a group leaves the one before.
    const sdk = TencentCloudChat.create({ ...options, unlimitedAVChatRoom: true } as typeof options);
    sdk.setLogLevel(SILENT);
    sdk.registerPlugin({ 'tim-upload-plugin': TIMUploadPlugin });
    sdk.on(EVENT.SDK_READY, () => this.isLoggedIn && this.readiness.loggedIn());
    sdk.on(EVENT.MESSAGE_RECEIVED, ({ data }: { data: Message[] }) => {
      const messages = data.flatMap((message) => fromSdk(message) ?? []);
      if (messages.length > 0) this.raise('MESSAGE_RECEIVED', messages);
    });
    sdk.on(EVENT.NET_STATE_CHANGE, ({ data }: { data: { state: NetState } }) => this.follow(data.state));
    sdk.on(EVENT.KICKED_OUT, ({ data }: { data: { type: string } }) => this.end(data.type));
    return sdk;
  }

  /** The SDK tells of each attempt; rooms hear of one break and, by `Readiness`, whether it was long. */
  private follow(state: NetState): void {
    const isConnected = state === 'connected';
    if (!this.sdk?.isReady()) {
      if (!isConnected) this.refuseLogin();
      return;
    }
    if (isConnected === this.isConnected) return;
    this.isConnected = isConnected;
    if (isConnected) {
      this.stopWaiting();
      this.readiness.connectionChanged('connected');
      return;
    }
    this.connection = new Promise((resolve) => (this.reconnected = resolve));
    // The SDK looks for a connection only when it has a question.
    this.reconnectTimer = setInterval(
      () => void this.sdk?.searchGroupByID('0').catch(() => {}),
      RECONNECT_MS,
    );
    this.readiness.connectionChanged('disconnected');
    this.readiness.connectionChanged('connecting');
  }

  private end(reason: string): void {
    if (reason === TYPES.KICKED_OUT_USERSIG_EXPIRED) {
      const error = new SignallingError(ERROR_CODES.badSignature, 'The signature has expired');
      this.readiness.connectionChanged('refused', error);
      this.close();
    } else {
      this.raise('KICKED_OUT', undefined);
      this.forget();
    }
  }

  private forget(): void {
    this.isLoggedIn = false;
    this.canCreate = false;
    this.readiness.stop();
    this.close();
  }

  private close(): void {
    this.stopWaiting();
    this.isConnected = true;
    const { sdk } = this;
    this.sdk = undefined;
    if (sdk) this.closing = sdk.destroy().catch(() => {});
  }

  private stopWaiting(): void {
    clearInterval(this.reconnectTimer);
    this.reconnected();
  }

  private raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): void {
    if (this.isLoggedIn) this.events.raise(name, data);
  }
}

const notReady = () => new SignallingError(IM_ERROR_CODES.notLoggedIn, 'Only possible from SDK_READY on');
