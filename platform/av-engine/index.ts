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
  /** Drawn cameras and soft tones even where there are real devices. */
  fakeDevices?: boolean;
}

/** Audio and video between the clients of one platform server. */
export function createLocalAvPlatform({
  address,
  host = {},
  fakeDevices = false,
}: LocalAvOptions): AvPlatform {
  const devices = new DeviceCatalog(fakeDevices);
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
