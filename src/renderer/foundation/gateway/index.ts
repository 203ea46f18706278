export * from './connectors';
export { GatewaySocket } from './gateway-socket';
export { PomeloAdapter } from './pomelo-adapter';
export { gatewayAddress, gatewayClient } from './quorvo-socket';
export { SocketEventEmitter } from './socket-event-emitter';
export { SocketGatewayClient, type GatewayAddress } from './socket-gateway-client';
