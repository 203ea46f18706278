import TencentCloudChat, { type ChatSDK, type Message } from '@tencentcloud/chat';
import TIMUploadPlugin from 'tim-upload-plugin';
import { noNetwork, type SignallingError } from '../../signalling/requests';
import type { ImEvents, ImMessage } from '../contract';
import { failureOf, notReady } from './failures';
import { fromSdk } from './messages';

const { EVENT, TYPES } = TencentCloudChat;

const RECONNECT_MS = 2_000;
const SILENT = 4;

interface SessionListener {
  received(messages: ImMessage[]): void;
  /** Called at each change of the connection. */
  connected(isConnected: boolean): void;
  /** By the service: the signature has expired, or the user has logged in elsewhere. */
  ended(hasExpired: boolean): void;
}

/** An object of the SDK, from the first login to the end of its connection. */
export class SdkSession {
  isConnected = true;
  private isClosed = false;
  private readonly sdk: ChatSDK;
  private readonly ready: Promise<void>;
  private end!: () => void;
  /** Rejects at the end, when the SDK leaves its open requests without an answer. */
  private readonly over = new Promise<never>((_resolve, reject) => (this.end = () => reject(noNetwork())));
  /** Resolves when a broken connection stands again. */
  private connection = Promise.resolve();
  private reconnected = () => {};
  private reconnectTimer: ReturnType<typeof setInterval> | undefined;

  constructor(
    appId: number,
    server: string | undefined,
    private readonly listener: SessionListener,
  ) {
    const options = { SDKAppID: appId, proxyServer: server?.replace(/^http/, 'ws') };
    // Without this option, which the SDK's types lack, joining a group leaves the one before.
    this.sdk = TencentCloudChat.create({ ...options, unlimitedAVChatRoom: true } as typeof options);
    this.sdk.setLogLevel(SILENT);
    this.sdk.registerPlugin({ 'tim-upload-plugin': TIMUploadPlugin });
    this.ready = new Promise((resolve) => this.hear(EVENT.SDK_READY, resolve));
    this.hear(EVENT.MESSAGE_RECEIVED, (received: Message[]) => {
      const messages = received.flatMap((message) => fromSdk(message) ?? []);
      if (messages.length > 0) listener.received(messages);
    });
    this.hear(EVENT.NET_STATE_CHANGE, ({ state }: ImEvents['NET_STATE_CHANGE']) =>
      this.follow(state === 'connected'),
    );
    this.hear(EVENT.KICKED_OUT, ({ type }: { type: string }) =>
      listener.ended(type === TYPES.KICKED_OUT_USERSIG_EXPIRED),
    );
    this.over.catch(() => {});
  }

  get isReady(): boolean {
    return this.sdk.isReady();
  }

  async login(account: { userID: string; userSig: string }): Promise<void> {
    await Promise.race([this.sdk.login(account), this.over]);
    // The SDK takes a second login for done, also without a connection.
    await Promise.race([Promise.all([this.ready, this.connection]), this.over]);
  }

  async ask(request: (sdk: ChatSDK) => Promise<any>): Promise<any> {
    // The SDK would raise an error event besides.
    if (!this.isReady) throw notReady();
    try {
      return await Promise.race([request(this.sdk), this.over]);
    } catch (error) {
      throw failureOf(error as SignallingError);
    }
  }

  /** Wait for it before a new login: until it resolves, the SDK gives out the same object again. */
  async close(): Promise<void> {
    this.isClosed = true;
    clearInterval(this.reconnectTimer);
    this.end();
    await this.sdk.destroy().catch(() => {});
  }

  /** Closing takes the SDK a while without a connection, and the next session begins with the same listener. */
  private hear<Data>(event: string, handler: (data: Data) => void): void {
    this.sdk.on(event, ({ data }: { data: Data }) => {
      if (!this.isClosed) handler(data);
    });
  }

  /** The SDK tells of each attempt, listeners hear of the whole break. */
  private follow(isConnected: boolean): void {
    // Nor does the SDK try again for a minute when the first connection fails.
    if (!this.isReady && !isConnected) this.end();
    if (!this.isReady || isConnected === this.isConnected) return;
    this.isConnected = isConnected;
    if (isConnected) {
      clearInterval(this.reconnectTimer);
      this.reconnected();
    } else {
      this.connection = new Promise((resolve) => (this.reconnected = resolve));
      // The SDK looks for a connection only when it has a question.
      const look = () => void this.sdk.searchGroupByID('0').catch(() => {});
      this.reconnectTimer = setInterval(look, RECONNECT_MS);
    }
    this.listener.connected(isConnected);
  }
}
