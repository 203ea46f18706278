import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import type { SocketHub } from '../../platform/local-cloud/contract';

export interface HubServer {
  /** "ws://127.0.0.1:1234/local/im" */
  address: string;
  close(): Promise<void>;
}

/** One hub on a port of its own, for tests that need nothing else of the local platform. */
export async function serveHub(hub: SocketHub): Promise<HubServer> {
  const server = createServer();
  const sockets = new WebSocketServer({ server, path: hub.path });
  sockets.on('connection', (socket, request) => hub.connect(socket, request));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  return {
    address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}${hub.path}`,
    async close() {
      hub.close();
      sockets.close();
      await new Promise((done) => server.close(done));
    },
  };
}

/** Lets the clients of our layers run in Node, as further members beside real pages. */
export function useNodeSockets(): void {
  Object.assign(globalThis, { WebSocket: PageSocket });
}

/** In a page, an error that nobody listens to goes unnoticed. */
class PageSocket extends WebSocket {
  constructor(address: string) {
    super(address);
    this.on('error', () => {});
  }
}
