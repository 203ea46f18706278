/*
 * Opens the real-time and storage services of the provider that the configuration chooses. The
 * name found there picks a factory from a table, which gets the server's address and the desktop
 * functions for the audio/video engine.
 */
import { cloudName } from '@common/environment';
import type { AvHost } from '@platform/av-engine';
import type { BridgeBase } from '../bridge';
import { createAvHost, type AvHostBridge } from './av-host';
import type { Cloud } from './contract';
import { platformCloud } from './platform-cloud';
import { tencentCloud } from './tencent-cloud';

export type { Cloud } from './contract';

/** Another provider's SDK comes in as one more row, and `cloud` in config.json names it. */
const CLOUDS = new Map<string, (server: string, host: AvHost) => Cloud>([
  ['platform', platformCloud],
  ['tencent', tencentCloud],
]);

export function openCloud(
  ipc: AvHostBridge & Pick<BridgeBase, 'getLocalConfig' | 'getServiceAddress'>,
): Cloud {
  // A named cloud wins; without a name, a platform address leads to 'platform' and none to
  // 'tencent'.
  const cloud = cloudName(ipc.getLocalConfig('cloud', 'platform'));
  const open = CLOUDS.get(cloud);
  if (!open) throw new Error(`config.json names an unknown cloud: "${cloud}"`);
  return open(ipc.getServiceAddress('realTime'), createAvHost(ipc));
}
