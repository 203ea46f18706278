/*
 * Implements the rooms' messaging contract for one user at a time on top of an `SdkSession`.
 * Requests go through `ask` to the session; messages and connection changes come back through its
 * listener and reach the handlers by way of `raise`, as long as the user counts as logged in.
 * Messages are made here without the SDK and translated when they are sent. A closed session
 * leaves its promise in `closing`, and the next login has to wait for it before it makes a new
 * session.
 */
import TencentCloudChat from '@tencentcloud/chat';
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
import { failureOf, notReady, within } from './failures';
import { newIdentity, toSdk } from './messages';
import { SdkSession } from './session';

/**
 * First parameter of a method of the contract, so that the signatures below follow the contract by
 * themselves.
 */
type First<Name extends keyof ImClient> = Parameters<ImClient[Name]>[0];
type OutgoingFile = Pick<First<'createFileMessage'>, 'payload' | 'onProgress'>;

const { TYPES } = TencentCloudChat;

/** The SDK itself tries for 90 s. */
const LOGIN_LIMIT_MS = 15_000;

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
    // Set before the event is raised, so that a handler of SDK_READY can create a message right
    // away.
    if (name === 'SDK_READY') this.canCreate = true;
    this.raise(name, data);
  });
  /**
   * Files of the messages created here, which `sendMessage` needs again at each attempt. An entry
   * lasts no longer than its message.
   */
  private readonly files = new WeakMap<ImMessage, OutgoingFile>();
  /**
   * Undefined before the first login and after `close`; a later login makes a new one.
   */
  private session: SdkSession | undefined;
  /**
   * Resolves when the SDK object of the session closed last is gone.
   */
  private closing = Promise.resolve();
  /**
   * Goes into created messages as their sender; its `userID` also tells `login` whether the user
   * has changed.
   */
  private profile: ImProfile = { userID: '', nick: '', avatar: '', role: 0 };
  /**
   * True from the call of `login`, not from its success, until `forget`; `raise` is silent without
   * it.
   */
  private isLoggedIn = false;
  /**
   * Survives an expired signature and a lost connection; `forget` clears it.
   */
  private canCreate = false;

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
      // Has to come before the flag below is set, because it clears that flag. A login of the same
      // user skips it and keeps the session and `canCreate`.
      this.forget();
      this.profile = { userID: account.userID, nick: '', avatar: '', role: 0 };
    }
    this.isLoggedIn = true;
    try {
      await within(LOGIN_LIMIT_MS, this.enter(account));
    } catch (error) {
      // A repeated login can fail while the SDK is still ready, for example during a broken
      // connection. That session is kept; one that did not get ready is closed, so that the next
      // login starts anew.
      if (!this.session?.isReady) this.close();
      throw failureOf(error as SignallingError);
    }
    this.readiness.loggedIn();
    return done({});
  }

  private async enter(account: First<'login'>): Promise<void> {
    await this.closing;
    // A logout during the wait above clears the flag; without this check a session would open
    // after it.
    if (!this.isLoggedIn) throw notReady();
    // A login while a session exists uses that one again.
    this.session ??= new SdkSession(this.appId, this.server, {
      received: (messages) => this.raise('MESSAGE_RECEIVED', messages),
      connected: (isConnected) => this.follow(isConnected),
      ended: (hasExpired) => this.end(hasExpired),
    });
    await this.session.login(account);
  }

  async logout() {
    // Read before `forget`, which drops the session.
    const isConnected = this.session?.isConnected;
    this.forget();
    // Without a connection the closing takes a while, and the caller is not kept waiting. A later
    // login waits for it in `enter`.
    if (isConnected) await this.closing;
    return done({});
  }

  /**
   * The type that the caller gives is not passed on: the group is joined as `GRP_AVCHATROOM`.
   */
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
    // The address stays empty until `sendMessage` has the one from the answer.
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
    // Throws at once, where the requests to the service reject.
    if (!this.canCreate) throw notReady();
    const message = createMessage(type, this.profile, target, payload);
    // `toSdk` takes time and random number out of this ID, so it must have the form that
    // `newIdentity` gives it.
    return Object.assign(message, { ID: newIdentity(this.profile.userID) });
  }

  async sendMessage(message: ImMessage) {
    // The SDK would keep it and send it when the connection is back, perhaps after the class.
    if (this.session?.isConnected === false) throw noNetwork();
    // The SDK's message is made inside the request, after the session has found the SDK ready. For
    // text and custom messages the map yields undefined.
    const { data } = await this.ask((sdk) => sdk.sendMessage(toSdk(sdk, message, this.files.get(message))));
    // The caller's own object gets the time of the service. After a failure it is unchanged and
    // can be sent again.
    message.time = data.message.time;
    if (message.type === 'TIMFileElem') message.payload.fileUrl = data.message.payload.fileUrl;
    return done({ message });
  }

  resendMessage(message: ImMessage) {
    // The ID stays the same, and with it the identity of the message.
    return this.sendMessage(message);
  }

  async revokeMessage(): Promise<never> {
    throw new SignallingError(IM_ERROR_CODES.cannotRevoke, 'Rooms take messages back by another message');
  }

  async updateMyProfile({ nick, avatar, role }: First<'updateMyProfile'>) {
    // Drops just what is undefined: { nick: 'A', avatar: undefined, role: 0 } becomes { nick: 'A',
    // role: 0 }.
    const changes = Object.entries({ nick, avatar, role }).filter(([, value]) => value !== undefined);
    return this.keepProfile(await this.ask((sdk) => sdk.updateMyProfile(Object.fromEntries(changes))));
  }

  async getMyProfile() {
    return this.keepProfile(await this.ask((sdk) => sdk.getMyProfile()));
  }

  private keepProfile({ data: { userID, nick, avatar, role } }: { data: ImProfile }) {
    // Messages created from now on carry these details.
    this.profile = { userID, nick, avatar, role };
    return done(this.profile);
  }

  /**
   * Being async, it turns a missing session into a rejection instead of a throw.
   */
  private async ask(request: Parameters<SdkSession['ask']>[0]): Promise<any> {
    if (!this.session) throw notReady();
    return this.session.ask(request);
  }

  private follow(isConnected: boolean): void {
    this.readiness.connectionChanged(isConnected ? 'connected' : 'disconnected');
    // The session begins to look for a connection as soon as one breaks, so 'connecting' follows
    // directly.
    if (!isConnected) this.readiness.connectionChanged('connecting');
  }

  /**
   * After an expired signature the user still counts as logged in and can create messages, until a
   * new login opens another session. After a login elsewhere everything is forgotten.
   */
  private end(hasExpired: boolean): void {
    if (hasExpired) {
      const error = new SignallingError(ERROR_CODES.badSignature, 'The signature has expired');
      this.readiness.connectionChanged('refused', error);
      this.close();
    } else {
      // Before `forget`, after which `raise` passes nothing on.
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
    // Without a session the earlier promise stays, so that a second call doesn't lose a closing
    // that is still going on.
    if (this.session) this.closing = this.session.close();
    this.session = undefined;
  }

  private raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): void {
    if (this.isLoggedIn) this.events.raise(name, data);
  }
}
