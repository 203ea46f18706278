/*
 * Checks which provider a configuration leads to and which file the audio/video engine gets for a
 * path. The bridges are small fakes, while the storage classes are the real ones, loaded through
 * `openCloud`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObjectStorage } from '@platform/storage';
import { TencentStorage } from '@platform/storage/tencent';
import type { BridgeBase } from '../bridge';
import { openCloud } from '.';
import { createAvHost } from './av-host';

afterEach(() => vi.unstubAllGlobals());

/**
 * Answers with the whole configuration whatever keys are asked for. The cast covers the methods
 * left out, which the host would call only later.
 */
const bridge = (config: { cloud?: string; platform?: string }) =>
  ({ getLocalConfig: () => config, getServiceAddress: () => 'http://127.0.0.1:1' }) as unknown as BridgeBase;

const PLATFORM = 'http://127.0.0.1:1';

test.each([
  ['on a platform of its own', { platform: PLATFORM }, ObjectStorage],
  ['at the operator', {}, TencentStorage],
  ['by its name', { cloud: 'tencent', platform: PLATFORM }, TencentStorage],
  ['by its name at the operator', { cloud: 'platform' }, ObjectStorage],
])('the configuration chooses the cloud %s', async (_where, config, Storage) => {
  const storage = await openCloud(bridge(config)).createStorage({ getAuthorization: () => {} });
  expect(storage).toBeInstanceOf(Storage);
});

test('a cloud that nobody knows is told', () => {
  // The error comes at once and not as a rejected promise, hence the wrapping function.
  expect(() => openCloud(bridge({ cloud: 'other' }))).toThrow('unknown cloud: "other"');
});

// Leading steps upwards go, with either slash, before the program's folder is put in front. A
// drive letter counts as a scheme like `data:`, so both pass unchanged.
test.each([
  ['static/img/01_virtual.jpeg', '/program/static/img/01_virtual.jpeg'],
  ['../../static/img/01_virtual.jpeg', '/program/static/img/01_virtual.jpeg'],
  ['..\\..\\static\\img\\01_virtual.jpeg', '/program/static\\img\\01_virtual.jpeg'],
  ['/home/me/wall.png', '/home/me/wall.png'],
  ['C:\\Users\\me\\wall.png', 'C:\\Users\\me\\wall.png'],
  ['data:image/png;base64,AA==', 'data:image/png;base64,AA=='],
])('the engine finds the file %s', (path, found) => {
  vi.stubGlobal('window', { shell: { fileUrl: (source: string) => source } });
  const ipc = { getStaticFilePath: (name: string) => `/program/${name}` } as BridgeBase;
  expect(createAvHost(ipc).fileUrl!(path)).toBe(found);
});
