import { cloudName } from '@common/environment';
import type { AvHost, AvPlatform } from '@platform/av-engine';
import type { ImClient, ImClientOptions } from '@platform/im';
import type {
  FileStorage,
  ObjectStorageOptions,
  SecondProviderOptions,
  SecondStorage,
  VideoStorage,
} from '@platform/storage';
import type { BoardSettings, Whiteboard } from '@platform/whiteboard';
import type { BridgeBase } from '../bridge';
import { createAvHost, type AvHostBridge } from './av-host';
import { platformCloud } from './platform-cloud';
import { tencentCloud } from './tencent-cloud';

type WithoutServer<Options> = Omit<Options, 'server'>;

/** The real-time and storage services of one provider. Each is loaded when it is first asked for. */
export interface Cloud {
  /** Loads what every class needs, so that it is there when it is asked for. */
  loadForClass(): Promise<unknown>;
  createImClient(options: WithoutServer<ImClientOptions>): Promise<ImClient>;
  createAvPlatform(): Promise<AvPlatform>;
  createBoard(settings: WithoutServer<BoardSettings>): Promise<Whiteboard>;
  createStorage(options: WithoutServer<ObjectStorageOptions>): Promise<FileStorage>;
  createSecondStorage(options: WithoutServer<SecondProviderOptions>): Promise<SecondStorage>;
  createVideoUploader(): Promise<VideoStorage>;
}

/** Another provider's SDK comes in as one more row, and `cloud` in config.json names it. */
const CLOUDS = new Map<string, (server: string, host: AvHost) => Cloud>([
  ['platform', platformCloud],
  ['tencent', tencentCloud],
]);

export function openCloud(
  ipc: AvHostBridge & Pick<BridgeBase, 'getLocalConfig' | 'getServiceAddress'>,
): Cloud {
  const cloud = cloudName(ipc.getLocalConfig('cloud', 'platform'));
  const open = CLOUDS.get(cloud);
  if (!open) throw new Error(`config.json names an unknown cloud: "${cloud}"`);
  return open(ipc.getServiceAddress('realTime'), createAvHost(ipc));
}
