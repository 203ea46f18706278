import type { ImClient, ImClientOptions } from '../contract';
import { TencentImClient } from './client';

export type TencentImOptions = Omit<ImClientOptions, 'server'> & Partial<Pick<ImClientOptions, 'server'>>;

const clients = new Map<number, TencentImClient>();

/**
 * `ImClient` for the messaging service of Tencent Cloud; `server` names another server that speaks its
 * protocol. The SDK has one connection for each app id, so there is one client for each as well.
 */
export function createTencentImClient({ SDKAppID, server }: TencentImOptions): ImClient {
  const appId = Number(SDKAppID);
  const client = clients.get(appId) ?? new TencentImClient(appId, server);
  clients.set(appId, client);
  return client;
}
