import type { AvHost, AvPlatform } from './contract';
import { createAvPlatform } from './platform';
import { PeerRoom } from './room/peer-room';

export * from './constants';
export type * from './contract';

export interface LocalAvOptions {
  /** Address of the platform server: "http://127.0.0.1:1234". */
  address: string;
  host?: AvHost;
}

const LOOPBACK = /^(localhost|127\..+|\[::1\])$/;

/** Audio and video between the clients of one platform server. */
export const createLocalAvPlatform = ({ address, host }: LocalAvOptions): AvPlatform =>
  createAvPlatform({
    host,
    // Drawn devices let one computer without a camera try the client out. Real classes must not see or hear a fake.
    hasDrawnDevices: LOOPBACK.test(new URL(address).hostname),
    createRoom: (options, journal) => new PeerRoom({ ...options, address, journal }),
  });
