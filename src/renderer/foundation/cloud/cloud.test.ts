import { expect, test } from 'vitest';
import type { BridgeBase } from '../bridge';
import { openCloud } from '.';

const bridge = (config: { cloud?: string }) =>
  ({ getLocalConfig: () => config, getServiceAddress: () => 'http://127.0.0.1:1' }) as unknown as BridgeBase;

test('the configuration chooses the cloud; a name that nobody knows is told', async () => {
  expect(() => openCloud(bridge({ cloud: 'other' }))).toThrow('unknown cloud: "other"');
  const im = await openCloud(bridge({})).createImClient({ SDKAppID: 1 });
  expect(im).toHaveProperty('login');
});
