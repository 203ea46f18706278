/*
 * Answers the upgrade requests of the HTTP server, which have no response object, so refusals are
 * written to the socket by hand. A hub with its own `upgrade` does the handshake itself; the
 * others get a finished WebSocket from the one acceptor here.
 */
import type { Server } from 'node:http';
import { WebSocketServer } from 'ws';
import type { CloudServices, SocketHub, UpgradeHub } from './contract';
import { isLocalRequest, loggedPath } from './http/local-request';

const LARGEST_FRAME_BYTES = 1024 * 1024;

/**
 * "/im/?a=1" becomes "/im"; hub paths go through the same function, so both sides compare alike.
 */
const bare = (address: string) => address.split('?')[0]!.replace(/\/$/, '');

/** Hands each WebSocket to the hub of its path. */
export function acceptSockets(server: Server, hubs: (SocketHub | UpgradeHub)[], log: CloudServices['log']) {
  const acceptor = new WebSocketServer({ noServer: true, maxPayload: LARGEST_FRAME_BYTES });

  server.on('upgrade', (request, socket, head) => {
    const path = bare(request.url ?? '');
    const hub = hubs.find((candidate) => bare(candidate.path) === path);
    // Stands before any answer is written: an 'error' event without a listener would end the
    // process.
    socket.on('error', () => socket.destroy());
    if (!isLocalRequest(request)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    if (!hub) {
      log('warn', `No socket at ${loggedPath(path)}`);
      socket.end('HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n');
      return;
    }
    if ('upgrade' in hub) {
      hub.upgrade(request, socket, head);
      return;
    }
    acceptor.handleUpgrade(request, socket, head, (webSocket) => {
      webSocket.on('error', (error) => log('info', `Socket ${path}: ${error.message}`));
      hub.connect(webSocket, request);
    });
  });

  return {
    close() {
      // Hubs close first, while their sockets still exist; then the acceptor's remaining clients
      // are cut off without a closing handshake.
      hubs.forEach((hub) => hub.close());
      acceptor.clients.forEach((client) => client.terminate());
      acceptor.close();
    },
  };
}
