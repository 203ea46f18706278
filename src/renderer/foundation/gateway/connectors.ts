import type { GatewaySocket } from './gateway-socket';
import { PomeloAdapter } from './pomelo-adapter';
import { gatewayAddress, gatewayClient } from './quorvo-socket';
import type { GatewayAddress } from './socket-gateway-client';

/** One record for both connections of a live. */
export interface ConnectorData {
  user_id: string;
  room_id: string;
  app_id?: string;
  alive_id?: string;
  wx_nickname?: string;
  wx_avatar?: string;
  user_type?: number;
  is_public?: number;
  /** The entry server that the gateway has named. */
  imHost?: string;
  imPort?: string | number;
}

const ACCEPTED = 200;
const LONGEST_DELAY_MS = 10_000;

/**
 * Asks a gateway for an entry server, enters the room there, and enters again after every reconnection.
 * A refusal leaves it where it stands.
 */
export abstract class GatewayConnector {
  /** The server's name for this connection; "" until the room is entered. */
  connectorId = '';
  socket: GatewaySocket | undefined;
  /** Drawn once: clients that lost a server together come back one after the other. */
  private readonly options = {
    reconnectionAttempts: 10,
    reconnectionDelay: Math.floor(Math.random() * LONGEST_DELAY_MS) + 1,
    reconnectionDelayMax: 600_000,
  };

  constructor(
    readonly quorvoPomelo: PomeloAdapter,
    readonly initData: ConnectorData,
    gateway: GatewayAddress,
  ) {
    void this.initIM(gateway);
  }

  protected abstract entryBody(): Record<string, unknown>;

  async initIM(gateway: GatewayAddress): Promise<void> {
    await this.connect(gateway, async () => {
      const body = { uid: this.initData.user_id };
      this.getConnector(await this.quorvoPomelo.request('gate.gateHandler.queryEntry', body));
    });
  }

  getConnector({ code, host, port }: { code: number; host: string; port: number }): void {
    if (code !== ACCEPTED) return;
    this.quorvoPomelo.disconnect();
    this.initData.imHost = host;
    this.initData.imPort = port;
    void this.connectIM({ host, port });
  }

  async connectIM(entryServer: GatewayAddress): Promise<void> {
    await this.connect(entryServer, async () => {
      const answer = await this.quorvoPomelo.request('connector.entryHandler.enter', this.entryBody());
      this.enterRoom(answer);
    });
  }

  enterRoom(answer: { code: number; user: string }): void {
    if (answer.code === ACCEPTED) this.connectorId = answer.user;
    else console.warn('The message gateway refused the entry', answer);
  }

  private async connect(address: GatewayAddress, greet: () => Promise<void>): Promise<void> {
    const greetOrLog = () => greet().catch((error) => console.warn(error));
    this.socket = await this.quorvoPomelo.init({ ...address, options: this.options });
    this.socket.on('reconnect', greetOrLog);
    await greetOrLog();
  }
}

/** The second road of every chat message of a live. */
export class SocketImConnector extends GatewayConnector {
  constructor(initData: ConnectorData, gateway = gatewayAddress('messageGateway')) {
    super(new PomeloAdapter(gatewayClient('pomelo1')), initData, gateway);
  }

  protected entryBody() {
    return { username: this.initData.user_id, rid: this.initData.room_id };
  }

  /** Every record of the room, the own ones too. */
  onChat(callback: (push: { msg: any }) => void): void {
    this.quorvoPomelo.on('onChat', callback);
  }

  /** An answer that names a failure is one; older gateways answer without a code. */
  sendMsg(record: unknown, onSuccess: () => void, onFailure: (error: unknown) => void): void {
    const { room_id: rid, user_id: from } = this.initData;
    this.quorvoPomelo
      .request('chat.chatHandler.send', { rid, content: record, from, target: '*' })
      .then((answer) => {
        if ((answer?.code ?? ACCEPTED) === ACCEPTED) onSuccess();
        else onFailure(answer);
      }, onFailure);
  }
}

/** Only stands in the room, so that the platform knows who is there. */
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
