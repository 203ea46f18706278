import type { AvEngine, AvHost, AvPlatform } from './contract';
import { DeviceCatalog } from './devices/catalog';
import { LocalAvEngine } from './engine';
import { Journal } from './journal';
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
export function createLocalAvPlatform({ address, host = {} }: LocalAvOptions): AvPlatform {
  // Whoever tries the client out on one computer needs no camera; in a real class nobody may see or hear a fake.
  const devices = new DeviceCatalog(LOOPBACK.test(new URL(address).hostname));
  return {
    prepare: () => devices.prepare(),
    createEngine(): AvEngine {
      const journal = new Journal((line) => host.log?.(line));
      return journal.follow(
        new LocalAvEngine({
          host,
          devices,
          createRoom: (options) => new PeerRoom({ ...options, address, journal }),
        }),
      );
    },
  };
}
