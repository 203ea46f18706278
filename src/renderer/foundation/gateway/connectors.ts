import { untilAccepted } from '../http/again';
import { leaveTrace } from '../http/http-failure';
import type { GatewaySocket } from './gateway-socket';
import { PomeloAdapter } from './pomelo-adapter';
import { gatewayAddress, gatewayClient } from './quorvo-socket';
import type { GatewayAddress } from './socket-gateway-client';

/** A public class gives the same record to both its connectors. */
export interface ConnectorData {
  user_id: string;
  room_id: string;
  app_id?: string;
  alive_id?: string;
  wx_nickname?: string;
  wx_avatar?: string;
  user_type?: number;
  is_public?: number;
  /** Where a lesson is held again and again in one room: the class that the page shows. */
  class_no?: number;
  /** Proves who enters; sent only to a gateway that asks for it. */
  sign?: string;
  /** Gives a new one: a gateway accepts them only for some time. */
  renewSign?(): Promise<string>;
  /** Address of the entry server, from the gateway's answer. */
  imHost?: string;
  imPort?: string | number;
}

/**
 * How far a connector has come, again after each reconnection. "refused" comes with the answer, "failed"
 * with the error of a request that got none.
 */
export type EntryStep = 'gateConnected' | 'serverConnected' | 'entered' | 'refused' | 'failed';
type OnEntryStep = (step: EntryStep, detail?: unknown) => void;

interface EntryServer {
  code: number;
  host: string;
  port: number;
  needsSign?: boolean;
}
interface EntryAnswer {
  code: number;
  user: string;
}

const ACCEPTED = 200;
const FORBIDDEN = 403;
const LONGEST_DELAY_MS = 10_000;

/**
 * Asks a gateway for an entry server, enters the room there, and enters again after every reconnection.
 * After a refusal, also of a new signature, it keeps the connection and waits for the next reconnection.
 */
abstract class GatewayConnector {
  /** Id that the server has given to this connection; "" until the room is entered. */
  connectorId = '';
  socket: GatewaySocket | undefined;
  /** The gateway lets nobody speak under another's name. */
  provesSenders = false;
  /** Random backoff, drawn once: it spreads the reconnections of all clients after a server failure. */
  private readonly options = {
    reconnectionAttempts: 10,
    reconnectionDelay: Math.floor(Math.random() * LONGEST_DELAY_MS) + 1,
    reconnectionDelayMax: 600_000,
  };

  constructor(
    readonly quorvoPomelo: PomeloAdapter,
    readonly initData: ConnectorData,
    gateway: GatewayAddress,
    private readonly onStep: OnEntryStep = () => {},
  ) {
    void this.initIM(gateway);
  }

  protected abstract entryBody(): Record<string, unknown>;

  async initIM(gateway: GatewayAddress): Promise<void> {
    await this.connect(gateway, 'gateConnected', async () => {
      const body = { uid: this.initData.user_id };
      this.getConnector(await this.quorvoPomelo.request<EntryServer>('gate.gateHandler.queryEntry', body));
    });
  }

  getConnector({ code, host, port, needsSign = false }: EntryServer): void {
    if (code !== ACCEPTED) return;
    this.provesSenders = needsSign;
    this.quorvoPomelo.disconnect();
    this.initData.imHost = host;
    this.initData.imPort = port;
    void this.connectIM({ host, port });
  }

  async connectIM(entryServer: GatewayAddress): Promise<void> {
    await this.connect(entryServer, 'serverConnected', async () => {
      const answer = await this.askForEntry().catch((error) => {
        this.onStep('failed', error);
        throw error;
      });
      this.enterRoom(answer);
    });
  }

  private async askForEntry(): Promise<EntryAnswer> {
    const ask = () =>
      this.quorvoPomelo.request<EntryAnswer>('connector.entryHandler.enter', {
        ...this.entryBody(),
        ...(this.provesSenders ? { sign: this.initData.sign } : {}),
      });
    const answer = await ask();
    return answer.code === FORBIDDEN && (await this.renewProof()) ? ask() : answer;
  }

  /** False: there is no other proof. A server that refuses one at first is asked again: nothing else would. */
  private async renewProof(): Promise<boolean> {
    const { provesSenders, initData } = this;
    const { sign: refused, renewSign } = initData;
    if (!provesSenders || !renewSign) return false;
    initData.sign = await untilAccepted(renewSign);
    return initData.sign !== refused;
  }

  enterRoom(answer: EntryAnswer): void {
    if (answer.code === ACCEPTED) {
      this.connectorId = answer.user;
      this.onStep('entered');
    } else {
      console.warn('The message gateway refused the entry', answer);
      this.onStep('refused', answer);
    }
  }

  /** Runs `enter` after the connection and after each reconnection. */
  private async connect(address: GatewayAddress, step: EntryStep, enter: () => Promise<void>): Promise<void> {
    const enterOrLog = () => {
      this.onStep(step);
      return enter().catch(leaveTrace);
    };
    this.socket = await this.quorvoPomelo.init({ ...address, options: this.options });
    this.socket.on('reconnect', enterOrLog);
    await enterOrLog();
  }
}

/** The second channel of a room's messages, beside IM. */
export class SocketImConnector extends GatewayConnector {
  constructor(initData: ConnectorData, gateway = gatewayAddress('messageGateway'), onStep?: OnEntryStep) {
    super(new PomeloAdapter(gatewayClient('pomelo1')), initData, gateway, onStep);
  }

  protected entryBody() {
    const { user_id: username, room_id: rid, class_no } = this.initData;
    return { username, rid, ...(class_no !== undefined && { class_no }) };
  }

  /** Every record of the room, the own ones too. */
  onChat<Message>(callback: (push: { msg: Message }) => void): void {
    this.quorvoPomelo.on('onChat', callback);
  }

  /** Resolves with the gateway's answer, whatever its code. */
  send(record: unknown): Promise<{ code?: number; data?: unknown }> {
    const { room_id: rid, user_id: from } = this.initData;
    return this.quorvoPomelo.request('chat.chatHandler.send', { rid, content: record, from, target: '*' });
  }

  /** An answer whose code names a failure counts as one; older gateways answer without a code. */
  sendMsg(record: unknown, onSuccess: () => void, onFailure: (error: unknown) => void): void {
    this.send(record).then((answer) => {
      if ((answer?.code ?? ACCEPTED) === ACCEPTED) onSuccess();
      else onFailure(answer);
    }, onFailure);
  }
}

/** Presence only: enters the room without sending or receiving messages. */
export class StaticSocketImConnector extends GatewayConnector {
  constructor(initData: ConnectorData, gateway = gatewayAddress('staticGateway')) {
    super(new PomeloAdapter(gatewayClient('pomelo2')), initData, gateway);
  }

  protected entryBody() {
    const data = this.initData;
    return {
      username: data.user_id,
      rid: data.room_id,
      app_id: data.app_id,
      alive_id: data.alive_id,
      nickname: data.wx_nickname,
      avatar: data.wx_avatar,
      lecturer: data.user_type,
      is_lecturer: data.user_type,
      is_public: data.is_public,
      source: 'liveClient',
    };
  }

  closeIM(): void {
    this.quorvoPomelo.disconnect();
  }
}
