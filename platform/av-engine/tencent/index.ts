import type { AvHost, AvPlatform } from '../contract';
import { createAvPlatform } from '../platform';
import { TencentRoom } from './room';
import { createClient } from './sdk';

export interface TencentAvOptions {
  host?: AvHost;
}

/** Audio and video over Tencent Real-Time Communication, for classes of hundreds of members. */
export const createTencentAvPlatform = ({ host }: TencentAvOptions): AvPlatform =>
  createAvPlatform({
    host,
    hasDrawnDevices: false,
    createRoom: (options) => new TencentRoom({ ...options, createClient }),
  });
