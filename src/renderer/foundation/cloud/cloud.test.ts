import { afterEach, expect, test, vi } from 'vitest';
import type { BridgeBase } from '../bridge';
import { openCloud } from '.';
import { createAvHost } from './av-host';

afterEach(() => vi.unstubAllGlobals());

const bridge = (config: { cloud?: string }) =>
  ({ getLocalConfig: () => config, getServiceAddress: () => 'http://127.0.0.1:1' }) as unknown as BridgeBase;

test('the configuration chooses the cloud; a name that nobody knows is told', async () => {
  expect(() => openCloud(bridge({ cloud: 'other' }))).toThrow('unknown cloud: "other"');
  const im = await openCloud(bridge({})).createImClient({ SDKAppID: 1 });
  expect(im).toHaveProperty('login');
});

test.each([
  ['static/img/01_virtual.jpeg', '/program/static/img/01_virtual.jpeg'],
  ['/home/me/wall.png', '/home/me/wall.png'],
  ['C:\\Users\\me\\wall.png', 'C:\\Users\\me\\wall.png'],
  ['data:image/png;base64,AA==', 'data:image/png;base64,AA=='],
])('the engine finds the file %s', (path, found) => {
  vi.stubGlobal('window', { shell: { fileUrl: (source: string) => source } });
  const ipc = { getStaticFilePath: (name: string) => `/program/${name}` } as BridgeBase;
  expect(createAvHost(ipc).fileUrl!(path)).toBe(found);
});
