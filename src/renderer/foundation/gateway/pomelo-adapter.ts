import type { GatewaySocket } from './gateway-socket';
import type { GatewayParameters, SocketGatewayClient } from './socket-gateway-client';

const ANSWER_MS = 10_000;

/** Promise interface of the gateway client. */
export class PomeloAdapter {
  constructor(private readonly client: SocketGatewayClient) {}

  /** Resolves at the first connect; later ones raise "reconnect" on the socket. */
  init(params: GatewayParameters): Promise<GatewaySocket> {
    return new Promise((resolve) => this.client.init(params, resolve));
  }

  /** Rejects after `ANSWER_MS`; a request still queued by then is never sent. */
  request(route: string, body: Record<string, unknown>): Promise<any> {
    return new Promise((resolve, reject) => {
      const id = this.client.request(route, body, (answer) => {
        clearTimeout(timer);
        resolve(answer);
      });
      const timer = setTimeout(() => {
        this.client.cancel(id);
        reject(new Error(`The message gateway did not answer ${route}`));
      }, ANSWER_MS);
    });
  }

  disconnect(): void {
    this.client.disconnect();
  }

  on(name: string, handler: (payload: any) => void): void {
    this.client.on(name, (payload) => {
      if (typeof handler === 'function') handler(payload);
    });
  }
}
