/*
 * Runs the message gateway of classes and lives over Socket.IO: a connection enters a room, sends
 * chat records and gets those of the others. Packets go through `answer`, which picks a handler
 * from `routes` by name; sending relies on the `socket.data` that a successful enter has set.
 * Records travel both ways between here and the messenger: what is sent here is handed on to it,
 * and its group messages for big classes are copied to the connections.
 */
import { randomBytes } from 'node:crypto';
import type { SocketPacket } from '@common/socket-packet-codec';
import { LARGEST_MESSAGE_BYTES } from '../../im/wire';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../app-ids';
import type { AreaFactory } from '../contract';
import { readJson } from '../read-json';
import { copyForGateway, copyForGroup } from './class-copies';
import { openGatewayServer, type GatewayServer, type GatewaySocket } from './gateway-server';
import { GatewayTestHook } from './gateway-test-hook';
import { serverMessage } from './im/messages';
import { classRecord } from './rights/class-chat';
import { gatewayRooms } from './rights/gateway-rooms';
import { liveRecord } from './rights/live-chat';
import { classNumberIn, liveAt } from './rights/may-enter';

const OK = 200;
const FORBIDDEN = 403;
const TOO_MANY = 429;
const FAILED = 500;
/** A record holds a message's data as text within text, which makes them longer. */
const LONGEST_RECORD = 4 * LARGEST_MESSAGE_BYTES;
const LONGEST_NAME = 200;
/** Connections with this source only show who is there. */
const SILENT_SOURCE = 'liveClient';

/**
 * A number such as 42 becomes "42"; objects, null and missing fields become "", which `isName`
 * refuses.
 */
const asText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';
/** Of members and rooms. Both are kept as long as the connection, and need no login outside classes and lives. */
const isName = (text: string) => text !== '' && text.length <= LONGEST_NAME;

/** Broadcasts each chat record to its room, the sender included: some clients rely on their own copy. */
export const createGatewayHub: AreaFactory = (services) => {
  const { origin, testMode, world, messenger, gateway } = services;
  const { appOf, isMember, mayEnterNow, mayTalkNow } = gatewayRooms(services);
  let opening: Promise<GatewayServer> | undefined;
  // Before the first connection there is no server yet, and a drop then finds nobody to close.
  const testHook = new GatewayTestHook(async () => (await opening)?.sockets.sockets.values() ?? []);

  // Holds the class number, so once that changes, connections that entered before can no longer
  // send and get no copies of group messages until they enter again.
  const channelOf = (room: string) => `${room} ${classNumberIn(world, room)}`;

  /** A client that reconnects can be there twice for a moment. */
  function leave({ id, nsp, data: { userId, room, channel } }: GatewaySocket): void {
    // When a connection enters anew it is still in this list itself, and must not count as another
    // one of the same user.
    const others = [...nsp.sockets.values()].filter((socket) => socket.id !== id);
    const isThere = others.some(({ data }) => data.userId === userId && data.channel === channel);
    if (!isThere) gateway.leave(appOf(room) ?? '', room, userId);
  }

  const routes: Record<string, (socket: GatewaySocket, body: any) => object> = {
    'gate.gateHandler.queryEntry'() {
      const { hostname, port } = new URL(origin());
      return { code: OK, host: hostname, port: Number(port), needsSign: true };
    },
    'connector.entryHandler.enter'(socket, { username, rid, source, sign, class_no }) {
      const [userId, room] = [asText(username), asText(rid)];
      if (![userId, room].every(isName)) return { code: FAILED };
      // No other proof helps who comes back after the end of his class.
      if (class_no !== undefined && class_no !== classNumberIn(world, room)) return { code: FAILED };
      if (!isMember(userId, room, asText(sign))) return { code: FORBIDDEN };
      if (!mayEnterNow(userId, room)) return { code: TOO_MANY };
      // A connection may enter more than once. It gives up its old channel while `socket.data`
      // still names it; after the assignment below, `leave` would report the new room instead.
      void socket.leave(socket.data.channel);
      leave(socket);
      socket.data = { userId, room, channel: channelOf(room) };
      // A silent connection has its data set but joins no channel, so it gets no broadcasts and
      // isn't reported as present.
      if (source !== SILENT_SOURCE) {
        void socket.join(socket.data.channel);
        gateway.enter(appOf(socket.data.room) ?? '', socket.data.room, socket.data.userId);
      }
      // Nothing here keeps this id: members are told apart by `socket.data`.
      return { code: OK, user: randomBytes(8).toString('hex') };
    },
    'chat.chatHandler.send'({ nsp, data: { userId, room, channel } }, { rid, content }) {
      // The room is empty until an enter has succeeded, so this also refuses those who send first.
      if (!room || channel !== channelOf(room) || !content || typeof content !== 'object')
        return { code: FAILED };
      // Nobody writes under another's name.
      const author = asText(content.userId ?? content.user_id);
      if (author !== userId || asText(rid) !== room) return { code: FORBIDDEN };
      if (JSON.stringify(content).length > LONGEST_RECORD) return { code: FAILED };
      if (!mayTalkNow(userId, room)) return { code: TOO_MANY };
      const isLive = liveAt(world, room) !== undefined;
      const msg = isLive ? liveRecord(world, room, userId, content) : classRecord(world, userId, content);
      if (!msg) return { code: FORBIDDEN };
      if (testMode) testHook.record({ userId, room, content });
      nsp.to(channel).emit('message', { route: 'onChat', body: { msg } });
      // The sender's client may end before the message group has it.
      if (isLive) {
        const copy = serverMessage('TIMTextElem', room, { text: JSON.stringify(msg) }, userId);
        messenger.passedOn(PUBLIC_CLASS_APP_ID, copy);
      } else if (appOf(room)) {
        // Lets the messenger ask, user by user, who is in the gateway's room and so was sent the
        // record by the broadcast above.
        const isReached = (id: string) => gateway.has(BIG_CLASS_APP_ID, room, id);
        messenger.complete(BIG_CLASS_APP_ID, copyForGroup(room, msg), isReached);
      }
      return { code: OK };
    },
  };

  messenger.onMessage((appId, message) => {
    const msg = appId === BIG_CLASS_APP_ID && copyForGateway(message);
    if (!msg) return;
    // Users who are online in the group are skipped below, or they would get the message twice.
    // The set is taken before the wait for the server, so it shows who was there when the message
    // came.
    const reached = new Set(messenger.onlineUsers(appId, message.to));
    const channel = channelOf(message.to);
    void opening?.then(({ sockets }) => {
      for (const socket of sockets.sockets.values()) {
        if (!socket.rooms.has(channel) || reached.has(socket.data.userId)) continue;
        socket.emit('message', { route: 'onChat', body: { msg } });
      }
    });
  });

  function answer(socket: GatewaySocket, { route, body }: SocketPacket): object {
    try {
      const fields = readJson(body) as any;
      // Before an enter the connection has no user, so the one named in the request decides which
      // ordered faults apply.
      const userId = socket.data.userId || asText(fields.username ?? fields.uid);
      if (testHook.isClosedTo(userId)) {
        socket.conn.close(true);
        return { code: FAILED };
      }
      // `hasOwn` keeps a route such as "constructor" from finding what objects inherit. An unknown
      // route ends before `refuses` is asked, so it uses up no ordered refusal.
      const handler = Object.hasOwn(routes, route) && routes[route];
      return handler && !testHook.refuses(userId) ? handler(socket, fields) : { code: FAILED };
    } catch {
      return { code: FAILED };
    }
  }

  return {
    hubs: [
      {
        path: '/socket.io',
        async upgrade(request, socket, head) {
          // The promise is stored before anything is awaited, so connections that arrive together
          // share one server.
          opening ??= openGatewayServer(answer, leave);
          (await opening).engine.handleUpgrade(request, socket, head);
        },
        close: () => void opening?.then((io) => io.close()),
      },
    ],
    testHooks: { gateway: (method, body) => testHook.answer(method, body) },
  };
};
