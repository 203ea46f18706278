/*
 * Turns the calls of the IM contract into requests over one signalling connection, and pushes from
 * it into events. Login stores the account and opens the connection; the greeting brings the
 * server's profile, and the readiness object decides when SDK_READY is raised, which unlocks
 * message creation. A file message is uploaded first and then sent in its wire form like the
 * others. Every event passes a check of the login flag, so clearing that flag at logout or
 * kick-out silences the client.
 */
import { SignallingClient, SignallingError } from '../signalling/client';
import { ERROR_CODES } from '../signalling/wire';
import { transfer } from '../storage/transfer';
import type {
  ImClient,
  ImClientOptions,
  ImEventName,
  ImEvents,
  ImHandler,
  ImMessage,
  ImProfile,
  ImResult,
  MessageOf,
} from './contract';
import { ImEventList } from './events';
import { createMessage, fromWire, toWire } from './messages';
import { Readiness } from './readiness';
import {
  FILE_HEADERS,
  IM_ERROR_CODES,
  IM_FILES_PATH,
  IM_PATH,
  MESSAGES_EVENT,
  type ImRequests,
  type UploadedFile,
  type WireMessage,
} from './wire';

/**
 * Takes the argument type from the contract, so the methods below follow a change of its
 * signatures.
 */
type First<Name extends keyof ImClient> = Parameters<ImClient[Name]>[0];
type OutgoingFile = Pick<First<'createFileMessage'>, 'payload' | 'onProgress'>;

const done = <Data>(data: Data): ImResult<Data> => ({ code: 0, data });

/** `ImClient` for the platform's own message server. */
export class PlatformImClient implements ImClient {
  private readonly appId: string;
  private readonly events = new ImEventList();
  /**
   * `canCreate` is set before the event goes out, so a handler of SDK_READY can create messages at
   * once.
   */
  private readonly readiness = new Readiness((name, data) => {
    if (name === 'SDK_READY') this.canCreate = true;
    this.raise(name, data);
  });
  private readonly signalling: SignallingClient;
  private readonly groups = new Set<string>();
  /**
   * Keyed by the message object itself: a copy made by spreading has no entry here, and its upload
   * is rejected. The entry outlives a failed upload, so the same object can be sent again.
   */
  private readonly files = new WeakMap<ImMessage, OutgoingFile>();
  private profile: ImProfile | undefined;
  private userSig = '';
  private isLoggedIn = false;
  /** Stays true on a broken connection: the rooms send each message over a second channel too. */
  private canCreate = false;

  constructor(private readonly options: ImClientOptions) {
    this.appId = String(options.SDKAppID);
    this.signalling = new SignallingClient({
      address: options.server.replace(/^http/, 'ws') + IM_PATH,
      // A function, because no account exists yet at construction; each call reads the current
      // user and signature.
      greeting: () => ({ op: 'login', data: this.account() }),
      onPush: (event, messages: WireMessage[]) => {
        if (event === MESSAGES_EVENT) this.raise('MESSAGE_RECEIVED', messages.map(fromWire));
      },
      onGreeted: (profile: ImProfile, resumed) => this.greeted(profile, resumed),
      onState: (state, error) => {
        if (state === 'replaced') this.kickedOut();
        else this.readiness.connectionChanged(state, error);
      },
    });
  }

  /** Nothing to register: file messages are uploaded here. */
  registerPlugin(): void {}

  on<Name extends ImEventName>(name: Name, handler: ImHandler<Name>, context?: unknown): void {
    this.events.add(name, handler, context);
  }

  off<Name extends ImEventName>(name: Name, handler: ImHandler<Name>, context?: unknown): void {
    this.events.remove(name, handler, context);
  }

  async login({ userID, userSig }: First<'login'>) {
    // The same user logging in again keeps profile, groups and the right to create messages.
    // Another user starts from an empty profile and must wait for SDK_READY.
    if (this.profile?.userID !== userID) {
      this.profile = { userID, nick: '', avatar: '', role: 0 };
      this.canCreate = false;
      this.groups.clear();
    }
    // Signature and flag are set before the connection opens: the greeting reads the one, and
    // `raise` drops events without the other.
    this.userSig = userSig;
    this.isLoggedIn = true;
    await this.signalling.open();
    this.readiness.loggedIn();
    return done({});
  }

  async logout() {
    // Comes before the request, so no event reaches a handler while the answer is awaited and a
    // new greeting finds no groups to join.
    this.forget();
    // When the request fails, the server ends the session after the grace time.
    await this.signalling.request('logout').catch(() => {});
    // A login may have begun during the wait. It sets the flag again, and its connection must then
    // stay open.
    if (!this.isLoggedIn) this.signalling.close();
    return done({});
  }

  async joinGroup({ groupID }: First<'joinGroup'>) {
    const { already } = await this.request('join', { groupId: groupID });
    // Added only after the server's answer, so a refused join is not repeated after a
    // reconnection.
    this.groups.add(groupID);
    const status = already ? 'JOIN_STATUS_ALREADY_IN_GROUP' : 'JOIN_STATUS_SUCCESS';
    return done({ status } as const);
  }

  async quitGroup(groupID: string) {
    // Before the request: a reconnection joins all groups of this list again.
    this.groups.delete(groupID);
    await this.request('quit', { groupId: groupID });
    return done({});
  }

  createTextMessage({ payload, ...target }: First<'createTextMessage'>) {
    return createMessage('TIMTextElem', this.sender(), target, { text: payload.text });
  }

  createCustomMessage({ payload, ...target }: First<'createCustomMessage'>) {
    const { data, description, extension } = payload;
    return createMessage('TIMCustomElem', this.sender(), target, { data, description, extension });
  }

  createFileMessage({ payload, onProgress, ...target }: First<'createFileMessage'>) {
    const { name, size } = payload.file;
    // The empty URL marks the file as not yet uploaded; `sendMessage` tests for it.
    const content = { fileName: name, fileSize: size, fileUrl: '' };
    const message = createMessage('TIMFileElem', this.sender(), target, content);
    this.files.set(message, { payload, onProgress });
    return message;
  }

  async sendMessage(message: ImMessage) {
    // A resend after a successful upload finds the URL and skips this step. A failed upload
    // rejects here, before anything is sent.
    if (message.type === 'TIMFileElem' && !message.payload.fileUrl) await this.upload(message);
    const { time } = await this.request('send', { message: toWire(message) });
    // The caller's own object is changed: the server's time replaces the local time of creation.
    message.time = time;
    return done({ message });
  }

  resendMessage(message: ImMessage) {
    return this.sendMessage(message);
  }

  async revokeMessage(): Promise<never> {
    throw new SignallingError(
      IM_ERROR_CODES.cannotRevoke,
      'Messages are not kept, so none can be taken back',
    );
  }

  async updateMyProfile({ nick, avatar, role }: First<'updateMyProfile'>) {
    // Messages created later take nick and avatar from this answer; existing ones keep their old
    // values.
    this.profile = await this.request('profile', { nick, avatar, role });
    return done(this.profile);
  }

  async getMyProfile() {
    this.profile = await this.request('profile', {});
    return done(this.profile);
  }

  private account(): ImRequests['login']['data'] {
    return { appId: this.appId, userId: this.profile?.userID ?? '', userSig: this.userSig };
  }

  /**
   * A resumed session needs only the new profile. Otherwise readiness is told of the loss first,
   * which raises SDK_NOT_READY if the client was ready, and then all remembered groups are joined
   * again in parallel.
   */
  private async greeted(profile: ImProfile, resumed: boolean): Promise<void> {
    this.profile = profile;
    if (resumed) return;
    this.readiness.sessionLost();
    await Promise.all([...this.groups].map((groupId) => this.request('join', { groupId })));
  }

  private kickedOut(): void {
    // Must precede `forget`, which clears the flag that lets events through.
    this.raise('KICKED_OUT', undefined);
    this.forget();
  }

  /**
   * Profile and signature stay, but `sender` refuses to create messages because `canCreate` is
   * false.
   */
  private forget(): void {
    this.isLoggedIn = false;
    this.canCreate = false;
    this.readiness.stop();
    this.groups.clear();
  }

  private raise<Name extends ImEventName>(name: Name, data: ImEvents[Name]): void {
    if (this.isLoggedIn) this.events.raise(name, data);
  }

  private request<Op extends keyof ImRequests>(
    op: Op,
    data: ImRequests[Op]['data'],
  ): Promise<ImRequests[Op]['answer']> {
    // Messages fail at once without a connection, because rooms have a second channel for them.
    return this.signalling.request(op, data, { waits: op !== 'send' });
  }

  private sender(): ImProfile {
    if (this.profile && this.canCreate) return this.profile;
    throw new SignallingError(IM_ERROR_CODES.notLoggedIn, 'Messages can be created from SDK_READY on');
  }

  private async upload(message: MessageOf<'TIMFileElem'>): Promise<void> {
    const outgoing = this.files.get(message);
    if (!outgoing) throw new SignallingError(IM_ERROR_CODES.badMessage, 'This message has no file');
    // The upload is a request of its own beside the signalling connection, so the connection is
    // checked here to fail before the file is transferred.
    if (!this.signalling.connected) throw new SignallingError(ERROR_CODES.noNetwork, 'No connection');
    const { appId, userId, userSig } = this.account();
    const uploaded: UploadedFile = await transfer({
      method: 'POST',
      address: this.options.server + IM_FILES_PATH,
      headers: {
        [FILE_HEADERS.app]: appId,
        [FILE_HEADERS.user]: userId,
        [FILE_HEADERS.signature]: userSig,
      },
      body: outgoing.payload.file,
      onProgress: outgoing.onProgress,
    }).catch((error) => {
      throw new SignallingError(IM_ERROR_CODES.fileNotSent, error.message);
    });
    // `elements[0].content` is the same object as the payload in a message from
    // `createFileMessage`, so the URL shows up in both places.
    message.payload.fileUrl = uploaded.url;
  }
}
