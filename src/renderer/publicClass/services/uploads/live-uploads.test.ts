// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SILENCE } from '@foundation/testing/page-stage';
import type { PutCallback, PutOptions } from '@platform/storage';
import { useRoomModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { LiveUploads } from './live-uploads';

/** What a storage was told to do: provider, its operation, and the key. */
let stored: string[];
let credentials: object;
/** Requests that find no server. */
let lost: number;

/**
 * Makes one operation of the second storage, which notes its name and key in `stored`, so that a
 * test can tell `put` from `multipartUpload`.
 */
const second = (operation: string) => async (key: string) => {
  stored.push(`second ${operation} ${key}`);
  return { name: key, url: `https://files-2.example/${key}` };
};
const cloud = {
  createStorage: async () => ({
    putObject({ Key }: PutOptions, callback: PutCallback) {
      stored.push(`usual put ${Key}`);
      callback(null, { Location: `files.example/${Key}` });
    },
  }),
  createSecondStorage: async () => ({ put: second('put'), multipartUpload: second('parts') }),
};

// The answers read `credentials` and `lost` at each request, so a test can still change them
// afterwards.
beforeEach(() => {
  [stored, credentials] = [[], { AccessKeyId: 'id', AccessKeySecret: 'key', SecurityToken: 'token' }];
  lost = 0;
  openLive({
    answers: {
      '/PCAlive/getSTS': () => credentials,
      '/_alive/client/uploader_file_auth': () => {
        // With `lost` at 5, five requests throw; the count then stays below one and the later
        // requests are answered.
        if (lost-- > 0) throw SILENCE;
        return { credentials: {}, expiredTime: Date.now() };
      },
    },
  });
});

afterEach(() => void vi.useRealTimers());

// `photo.PNG` goes into `file` and in parts, because `placeOf` compares suffixes as they are
// written and only the folder `image` is sent by `put`.
test.each([
  [0, 'photo.png', 'usual put', 'image', 'png'],
  [1, 'photo.png', 'second put', 'image', 'png'],
  [1, 'photo.PNG', 'second parts', 'file', 'PNG'],
  [1, 'song.mp3', 'second parts', 'audio', 'mp3'],
])('with the switch %s the live keeps %s in: %s', async (storage_switch, name, way, folder, suffix) => {
  useRoomModule().originRoomInfo = { storage_switch };
  const address = await new LiveUploads(cloud as never).store(new File(['x'], name), {
    module: 'm'.repeat(50),
  });
  const [, code = ''] =
    new RegExp(`^${way} public_class/shop/${folder}/([\\w-]+)\\.${suffix}$`).exec(stored[0]!) ?? [];
  // Undoes the URL-safe spelling; `atob` manages without the removed padding. Of the module's 50
  // letters 40 are left. A key that didn't match leaves `code` empty, which fails here.
  expect(atob(code.replaceAll('-', '+').replaceAll('_', '/'))).toMatch(/^m{40}-u_me-[0-9a-f]{8}$/);
  expect(address).toMatch(/^https?:\/\/files/);
});

test('without credentials an upload fails', async () => {
  useRoomModule().originRoomInfo = { storage_switch: 1 };
  credentials = {};
  await expect(new LiveUploads(cloud as never).store(new File(['x'], 'a.pdf'))).rejects.toThrow(
    'credentials',
  );
  // The missing token stops `store` before it creates the second storage, so nothing may have been
  // put.
  expect(stored).toEqual([]);
});

test('an upload that begins without a line waits for it', async () => {
  vi.useFakeTimers();
  lost = 5;
  const address = new LiveUploads(cloud as never).store(new File(['x'], 'a.pdf'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await address).toMatch(/\.pdf$/);
});
