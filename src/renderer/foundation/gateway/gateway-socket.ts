/*
 * Wraps a Socket.IO client so that its users listen in one place for events which the library
 * raises on two objects, the socket and its manager. The constructor opens the connection and
 * passes events on under their own names. Text goes out through `send` and comes in as "message".
 */
import { io, type Socket } from 'socket.io-client';
import { SocketEventEmitter } from './socket-event-emitter';

export interface GatewayOptions {
  reconnectionAttempts?: number;
  reconnectionDelay?: number;
  reconnectionDelayMax?: number;
}

const SOCKET_EVENTS = ['connect_error', 'disconnect', 'message', 'error'] as const;
/**
 * Socket.IO raises these on the manager, so listening on the socket would miss them.
 */
const MANAGER_EVENTS = ['reconnect_attempt', 'reconnect_error', 'reconnect_failed'] as const;

/**
 * One Socket.IO connection. Raises the events of its socket and of its manager itself, and "reconnect" after
 * each "connect" but the first.
 */
export class GatewaySocket extends SocketEventEmitter {
  private readonly socket: Socket;

  constructor(address: string, options: GatewayOptions = {}) {
    super();
    const { reconnectionAttempts = 10, reconnectionDelay = 1_000, reconnectionDelayMax = 60_000 } = options;
    this.socket = io(address, {
      forceNew: true,
      transports: ['websocket'],
      reconnection: true,
      reconnectionAttempts,
      reconnectionDelay,
      reconnectionDelayMax,
    });
    // Tells the first connect from later ones: the first raises "connect" alone, the second
    // "connect" and then "reconnect".
    let wasConnected = false;
    this.socket.on('connect', () => {
      this.emit('connect');
      if (wasConnected) this.emit('reconnect');
      wasConnected = true;
    });
    for (const name of SOCKET_EVENTS)
      this.socket.on(name, (...values: unknown[]) => this.emit(name, ...values));
    for (const name of MANAGER_EVENTS) {
      this.socket.io.on(name, (...values: unknown[]) => this.emit(name, ...values));
    }
  }

  get connected(): boolean {
    return this.socket.connected;
  }

  send(text: string): void {
    this.socket.send(text);
  }

  /**
   * Socket.IO doesn't reconnect by itself after a disconnect that the client asked for.
   */
  disconnect(): void {
    this.socket.disconnect();
  }
}
