/*
 * Joins rooms over bare network connections. One function opens a signalling client with a
 * greeting that enters the room; the other opens a Socket.IO connection, numbers its requests so
 * that answers find their promises, and collects pushed messages in `heard`. Both wait for their
 * opening step before they return.
 */
import { io } from 'socket.io-client';
import { SocketPacketCodec } from '../../src/common/socket-packet-codec';
import { AV_PATH } from '../../platform/av-engine/wire';
import { SignallingClient } from '../../platform/signalling/client';

/** Members of a room as bare connections in Node, which send whatever a test likes. */

export interface SignedUser {
  /** "http://127.0.0.1:1234" */
  server: string;
  appId: string;
  userId: string;
  userSig: string;
}

type OnPush = (event: string, data: any) => void;

/** In an audio/video room, without any media. */
export async function enterMediaRoom(user: SignedUser, roomId: string, onPush: OnPush = () => {}) {
  const { server, appId, userId, userSig } = user;
  const entry = { appId: Number(appId), roomId: Number(roomId), userId, userSig, scene: 1, role: 20 };
  const client = new SignallingClient({
    address: server.replace('http', 'ws') + AV_PATH,
    greeting: () => ({ op: 'enter', data: entry }),
    onPush,
  });
  await client.open();
  return client;
}

/** In a room of the message gateway. */
export async function enterGateway({ server, userId, userSig }: SignedUser, rid: string, class_no?: number) {
  // Socket.IO shares one connection per address unless forced, and each member needs its own.
  const socket = io(server, { transports: ['websocket'], forceNew: true });
  const heard: any[] = [];
  const answers = new Map<number, (body: any) => void>();
  // Request ids start at 1, so a message without a truthy id is a push.
  socket.on('message', ({ id, body }) => (id ? answers.get(id)?.(body) : heard.push(body.msg)));
  const ask = (route: string, body: object) =>
    new Promise<{ code: number }>((resolve) => {
      // Entries stay in the map after their answer, which keeps `size + 1` unique; deleting them
      // would hand out an id twice.
      const id = answers.size + 1;
      answers.set(id, resolve);
      socket.send(SocketPacketCodec.encode(id, route, JSON.stringify(body)));
    });
  await new Promise<void>((resolve) => socket.on('connect', () => resolve()));
  await ask('connector.entryHandler.enter', { username: userId, rid, sign: userSig, class_no });
  const send = async (content: object) => (await ask('chat.chatHandler.send', { rid, content })).code;
  return { heard, send, close: () => socket.close() };
}
