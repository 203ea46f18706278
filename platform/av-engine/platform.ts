import type { AvEngine, AvHost, AvPlatform } from './contract';
import { DeviceCatalog } from './devices/catalog';
import { LocalAvEngine } from './engine';
import { Journal } from './journal';
import type { MediaRoom, MediaRoomOptions } from './media-room';

interface AvPlatformOptions {
  host?: AvHost;
  /** Members without a camera or microphone get a drawn one. */
  hasDrawnDevices: boolean;
  createRoom(options: MediaRoomOptions, journal: Journal): MediaRoom;
}

/** Engines that differ only in the carrier of their rooms. */
export function createAvPlatform({ host = {}, hasDrawnDevices, createRoom }: AvPlatformOptions): AvPlatform {
  const devices = new DeviceCatalog(hasDrawnDevices);
  return {
    prepare: () => devices.prepare(),
    createEngine(): AvEngine {
      const journal = new Journal((line) => host.log?.(line));
      const engine = new LocalAvEngine({
        host,
        devices,
        createRoom: (options) => createRoom(options, journal),
      });
      return journal.follow(engine);
    },
  };
}
