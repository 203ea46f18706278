/*
 * Runs `isOwnFile` over a table of configurations and addresses, from inline data and this
 * machine's hosts to cloud storages and look-alike names.
 */
import { expect, test } from 'vitest';
import { isOwnFile } from './environment';

const PLATFORM = { platform: 'http://127.0.0.1:8787' };

test.each([
  [PLATFORM, 'http://127.0.0.1:8787/local/storage/a.png', true],
  [PLATFORM, 'http://files-2.localhost:8787/local/storage/a.png', true],
  [PLATFORM, 'data:image/png;base64,AA==', true],
  [PLATFORM, 'http://127.0.0.1:9999/a.png', false],
  [PLATFORM, 'https://files-1.cos.ap-shanghai.myqcloud.com/a.png', false],
  [{ ...PLATFORM, cloud: 'tencent' }, 'https://files-1.cos.ap-shanghai.myqcloud.com/a.png', true],
  [{}, 'https://files-1.cos.ap-shanghai.myqcloud.com/a.png', true],
  [{}, 'https://files.velmora.example/a.png', true],
  [{}, 'https://velmora.example.tracker.test/a.png', false],
  [{}, 'https://myqcloud.com.tracker.test/a.png', false],
  [{}, 'no address', false],
])('with %j the file %s loads by itself: %s', (config, address, expected) => {
  expect(isOwnFile(config, address)).toBe(expected);
});
