import { BridgeBase } from '../bridge/bridge-base';
import { SocketEventEmitter } from './socket-event-emitter';
import { SocketGatewayClient, type GatewayAddress } from './socket-gateway-client';

/** Global object of the page: each of its clients has one connection, shared by all callers. */
interface QuorvoSocket {
  EventEmitter: typeof SocketEventEmitter;
  /** Carries messages. */
  pomelo1: SocketGatewayClient;
  /** For presence only; used by the public class. */
  pomelo2: SocketGatewayClient;
}

declare global {
  interface Window {
    quorvoSocket?: Partial<QuorvoSocket>;
  }
}

export function gatewayClient(name: 'pomelo1' | 'pomelo2'): SocketGatewayClient {
  window.quorvoSocket ??= {};
  window.quorvoSocket.EventEmitter ??= SocketEventEmitter;
  return (window.quorvoSocket[name] ??= new SocketGatewayClient());
}

export function gatewayAddress(service: 'messageGateway' | 'staticGateway'): GatewayAddress {
  const { hostname, port } = new URL(new BridgeBase().getServiceAddress(service));
  return { host: hostname, port: port || 80 };
}
