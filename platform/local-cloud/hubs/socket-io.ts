/*
 * Wraps one accepted WebSocket so that its owner exchanges plain values with a Socket.IO client.
 * The constructor sends the opening packet at once and starts the ping timer. Incoming packets go
 * through `receive`, which answers namespace requests itself and hands over only the payload of
 * "message" events; other packets just count as a sign of life. The socket's close stops the timer
 * and tells the owner.
 */
import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';

/**
 * The server's side of the Socket.IO wire (protocol 5 over Engine.IO 4), as far as a client needs it that
 * speaks WebSocket only, on the main namespace, without binary data.
 */

const PING_MS = 25_000;
/**
 * Only announced to the client; the server itself waits until its next ping.
 */
const ANSWER_MS = 20_000;
const LARGEST_MESSAGE_BYTES = 1_000_000;

const OPEN = '0';
const PING = '2';
const CONNECT = '40';
const CONNECT_ERROR = '44';
const EVENT = '42';

export class SocketIoConnection {
  private isAlive = true;
  private readonly pinging: ReturnType<typeof setInterval>;

  constructor(
    private readonly socket: WebSocket,
    private readonly onMessage: (message: unknown) => void,
    onClose: () => void,
  ) {
    const open = {
      sid: randomBytes(12).toString('hex'),
      upgrades: [],
      pingInterval: PING_MS,
      pingTimeout: ANSWER_MS,
      maxPayload: LARGEST_MESSAGE_BYTES,
    };
    socket.send(OPEN + JSON.stringify(open));
    socket.on('message', (packet) => this.receive(String(packet)));
    socket.on('close', () => {
      clearInterval(this.pinging);
      onClose();
    });
    // The close that follows says enough.
    socket.on('error', () => {});
    this.pinging = setInterval(() => this.ping(), PING_MS);
  }

  /** Raises "message" at the client. */
  send(message: unknown): void {
    this.socket.send(EVENT + JSON.stringify(['message', message]));
  }

  terminate(): void {
    this.socket.terminate();
  }

  private ping(): void {
    // Nothing came since the last ping, so a silent client is cut off 25 to 50 seconds after its
    // last packet.
    if (!this.isAlive) return this.socket.terminate();
    this.isAlive = false;
    this.socket.send(PING);
  }

  private receive(packet: string): void {
    this.isAlive = true;
    if (packet === CONNECT || packet.startsWith(`${CONNECT}{`)) {
      this.socket.send(CONNECT + JSON.stringify({ sid: randomBytes(12).toString('hex') }));
    } else if (packet.startsWith(`${CONNECT}/`)) {
      // "40/admin,{}" gives "/admin", and the refusal starts with "44/admin,".
      const namespace = packet.slice(CONNECT.length).split(',')[0];
      this.socket.send(`${CONNECT_ERROR}${namespace},${JSON.stringify({ message: 'Invalid namespace' })}`);
    } else if (packet.startsWith(`${EVENT}[`)) {
      const [name, message] = readEvent(packet.slice(EVENT.length));
      if (name === 'message') this.onMessage(message);
    }
  }
}

function readEvent(text: string): unknown[] {
  try {
    const values = JSON.parse(text);
    return Array.isArray(values) ? values : [];
  } catch {
    return [];
  }
}
