import { randomBytes } from 'node:crypto';
import { SocketPacketCodec, type SocketPacket } from '@common/socket-packet-codec';
import type { AreaFactory } from '../contract';
import { GatewayTestDesk } from './gateway-test-desk';
import { SocketIoConnection } from './socket-io';

const OK = 200;
const FORBIDDEN = 403;
const FAILED = 500;
/** Connections with this source only show who is there. */
const SILENT_SOURCE = 'liveClient';

export interface GatewayCaller {
  connection: SocketIoConnection;
  userId: string;
  room: string;
  hears: boolean;
}

const asText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** Hands each chat record to everybody in its room, the sender included: some clients live by that copy. */
export const createGatewayHub: AreaFactory = ({ origin, testMode }) => {
  const callers = new Map<SocketIoConnection, GatewayCaller>();
  const desk = new GatewayTestDesk(() => callers.values());

  const routes: Record<string, (caller: GatewayCaller, body: any) => object> = {
    'gate.gateHandler.queryEntry'() {
      const { hostname, port } = new URL(origin());
      return { code: OK, host: hostname, port: Number(port) };
    },
    'connector.entryHandler.enter'(caller, { username, rid, source }) {
      if (!asText(username) || !asText(rid)) return { code: FAILED };
      caller.userId = asText(username);
      caller.room = asText(rid);
      caller.hears = source !== SILENT_SOURCE;
      return { code: OK, user: randomBytes(8).toString('hex') };
    },
    'chat.chatHandler.send'(caller, { rid, content }) {
      if (!caller.room || !content || typeof content !== 'object') return { code: FAILED };
      // The wire has no secret, but at least nobody speaks in another's name.
      const author = asText(content.userId ?? content.user_id);
      if (author !== caller.userId || asText(rid) !== caller.room) return { code: FORBIDDEN };
      if (testMode) desk.record(caller, content);
      for (const { connection, room, hears } of callers.values()) {
        if (hears && room === caller.room) connection.send({ route: 'onChat', body: { msg: content } });
      }
      return { code: OK };
    },
  };

  function answer(caller: GatewayCaller, { route, body }: SocketPacket): object {
    try {
      const fields = JSON.parse(body);
      const userId = caller.userId || asText(fields.username ?? fields.uid);
      if (desk.isClosedTo(userId)) {
        caller.connection.terminate();
        return { code: FAILED };
      }
      const handler = Object.hasOwn(routes, route) && routes[route];
      return handler && !desk.refuses(userId) ? handler(caller, fields) : { code: FAILED };
    } catch {
      return { code: FAILED };
    }
  }

  return {
    hubs: [
      {
        path: '/socket.io',
        connect(socket) {
          const connection = new SocketIoConnection(
            socket,
            (message) => {
              const packet = SocketPacketCodec.decode(asText(message));
              connection.send({ id: packet.id, body: answer(caller, packet) });
            },
            () => callers.delete(connection),
          );
          const caller: GatewayCaller = { connection, userId: '', room: '', hears: false };
          callers.set(connection, caller);
        },
        close: () => callers.forEach(({ connection }) => connection.terminate()),
      },
    ],
    testHooks: { gateway: (method, body) => desk.answer(method, body) },
  };
};
