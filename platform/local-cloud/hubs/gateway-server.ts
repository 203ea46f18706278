import { createServer } from 'node:http';
import type { DefaultEventsMap, Server, Socket } from 'socket.io';
import { SocketPacketCodec, type SocketPacket } from '@common/socket-packet-codec';
import { SILENCE_MS, TICK_MS } from '../../signalling/wire';
import { Budget } from '../rates';
import { MOST_UNREAD_BYTES, requestsIn } from './connection';

/** A connection's room and member; "" until it has entered a room. */
interface Member {
  userId: string;
  room: string;
  /** The room in one of its classes: a page can stay open until the next one. */
  channel: string;
}
export type GatewayServer = Server<DefaultEventsMap, DefaultEventsMap, DefaultEventsMap, Member>;
export type GatewaySocket = Socket<DefaultEventsMap, DefaultEventsMap, DefaultEventsMap, Member>;

/** More than the longest record, with its letters and quotes as they travel. */
const LARGEST_PACKET_BYTES = 256 * 1024;

/** The gateway's connections, each of which asks by packets. */
export async function openGatewayServer(
  answer: (socket: GatewaySocket, packet: SocketPacket) => object,
  leave: (socket: GatewaySocket) => void,
): Promise<GatewayServer> {
  // Loaded with the first connection, since the client waits for the platform to start.
  const { Server } = await import('socket.io');
  // This HTTP server never listens: the platform's own one hands its upgrades over.
  const io: GatewayServer = new Server(createServer(), {
    transports: ['websocket'],
    serveClient: false,
    pingInterval: TICK_MS,
    pingTimeout: SILENCE_MS - TICK_MS,
    maxHttpBufferSize: LARGEST_PACKET_BYTES,
  });
  io.on('connection', (socket) => {
    socket.data = { userId: '', room: '', channel: '' };
    const budget = new Budget('request');
    socket.on('disconnect', () => leave(socket));
    // No client of ours ever sends so much, or leaves so much unread; it would come back by itself.
    const end = () => socket.conn.close(true);
    let unread = 0;
    socket.conn.on('data', ({ length }) => budget.take(requestsIn(length)) || end());
    socket.conn.on('packetCreate', ({ data }) => (unread += data?.length ?? 0) > MOST_UNREAD_BYTES && end());
    socket.conn.on('flush', () => (unread = 0));
    socket.on('message', (message) => {
      const packet = SocketPacketCodec.decode(typeof message === 'string' ? message : '');
      socket.emit('message', { id: packet.id, body: answer(socket, packet) });
    });
  });
  return io;
}
