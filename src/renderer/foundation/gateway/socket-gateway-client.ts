import { SocketPacketCodec } from '@common/socket-packet-codec';
import { GatewaySocket, type GatewayOptions } from './gateway-socket';
import { SocketEventEmitter } from './socket-event-emitter';

export interface GatewayAddress {
  host: string;
  port?: string | number;
}

export interface GatewayParameters extends GatewayAddress {
  options?: GatewayOptions;
  log?: boolean;
  debug?: boolean;
}

type Body = Record<string, unknown>;
type Answer = (body: never) => void;
/** The answer to a request has its id; a push has a route, either here or in its body. */
interface GatewayMessage {
  id?: number;
  route?: string;
  body?: { route?: string; body?: unknown };
}

const FORWARDED_EVENTS = ['connect_error', 'reconnect_error', 'reconnect_failed', 'disconnect'];
const LOGGED_EVENTS = ['reconnect', 'reconnect_attempt', 'error'];

/** Request/response and server push over one socket; pushes are emitted as events named by their route. */
export class SocketGatewayClient extends SocketEventEmitter {
  /** Added to requests of the "area." routes. */
  areaId: unknown;
  params: GatewayParameters | undefined;
  private socket: GatewaySocket | undefined;
  private lastId = 1;
  private readonly callbacks = new Map<number, Answer>();
  private readonly unsent = new Map<number, string>();

  init(params: GatewayParameters, onConnect: (socket: GatewaySocket) => void): void {
    this.disconnect();
    this.params = { ...params, debug: true };
    const { host, port, options } = params;
    const socket = new GatewaySocket(`ws://${host}${port ? `:${port}` : ''}`, options);
    this.socket = socket;
    socket.on('connect', () => {
      console.log('[pomeloclient.init] websocket connected!');
      onConnect(socket);
      // Deferred: the request to enter the room, made in this turn, must be first.
      setTimeout(() => this.sendUnsent(), 0);
    });
    for (const name of LOGGED_EVENTS) {
      socket.on(name, (...values) => console.log(`[pomeloclient.init] ${name}`, ...values));
    }
    for (const name of FORWARDED_EVENTS) socket.on(name, (...values) => this.emit(name, ...values));
    socket.on('message', (message: string | object) => this.receive(message));
  }

  /** Without a connection the request is queued until the next one. Returns its id. */
  request(route: string, callback?: Answer): number;
  request(route: string, body: Body, callback?: Answer): number;
  request(route: string, bodyOrCallback: Body | Answer = {}, callback?: Answer): number {
    if (!this.socket) throw new Error('The message gateway is not connected');
    const isCallback = typeof bodyOrCallback === 'function';
    const body: Body = { ...(isCallback ? {} : bodyOrCallback) };
    const answer = isCallback ? (bodyOrCallback as Answer) : callback;
    if (route.startsWith('area.')) body.areaId = this.areaId;
    body.timestamp = Date.now();
    const id = ++this.lastId;
    const packet = SocketPacketCodec.encode(id, route, JSON.stringify(body));
    if (answer) this.callbacks.set(id, answer);
    if (this.socket.connected) this.socket.send(packet);
    else this.unsent.set(id, packet);
    return id;
  }

  notify(route: string, body: Body): void {
    this.request(route, body);
  }

  /** Ignores the request's answer and removes it from the queue. */
  cancel(id: number): void {
    this.callbacks.delete(id);
    this.unsent.delete(id);
  }

  disconnect(): void {
    this.socket?.disconnect();
    this.socket = undefined;
  }

  private sendUnsent(): void {
    for (const [id, packet] of this.unsent) {
      if (!this.socket?.connected) return;
      this.unsent.delete(id);
      this.socket.send(packet);
    }
  }

  private receive(message: string | object): void {
    const content: GatewayMessage | GatewayMessage[] =
      typeof message === 'string' ? JSON.parse(message) : message;
    for (const one of Array.isArray(content) ? content : [content]) this.process(one);
  }

  private process(message: GatewayMessage): void {
    const { id, route, body } = message;
    if (id) {
      const callback = this.callbacks.get(id);
      this.callbacks.delete(id);
      if (callback) callback(body as never);
      else console.log(`[pomeloclient.processMessage] cb is not a function for request ${id}`);
    } else if (!route) this.emit(body?.route ?? '', body);
    else if (body) this.emit(route, body.body ?? body);
    else this.emit(route, message);
  }
}
