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
  request<Answer>(route: string, body: Record<string, unknown>): Promise<Answer> {
    return new Promise((resolve, reject) => {
      const id = this.client.request(route, body, (answer: Answer) => {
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

  on<Payload>(name: string, handler: (payload: Payload) => void): void {
    this.client.on(name, (payload: Payload) => {
      if (typeof handler === 'function') handler(payload);
    });
  }
}
