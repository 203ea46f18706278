import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bundleForPage, startTestPages, type TestPages } from '../../tests/support/pages';
import { startLocalCloud, type LocalCloud } from '../local-cloud/server';
import { askCredentials } from './credentials';

declare const storage: typeof import('./index');

const HOUR_MS = 60 * 60_000;

let folder: string;
let cloud: LocalCloud;
let pages: TestPages;
let page: Page;
let clockAhead = 0;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'storage-'));
  const now = () => Date.now() + clockAhead;
  [cloud, pages] = await Promise.all([
    startLocalCloud({ port: 0, dataFolder: folder, testMode: true, now }),
    startTestPages(),
  ]);
  page = await pages.open({ script: await bundleForPage('platform/storage/index.ts', 'storage') });
});
afterAll(async () => {
  await pages.close();
  await cloud.close();
  await rm(folder, { recursive: true });
});

async function ask(path: string, person = 'un_t1') {
  const token = cloud.services.world.startSession(person);
  const { data } = await (await fetch(`${cloud.origin}/${path}?token=${token}`)).json();
  return data;
}

test('a file goes up with progress, also over a broken connection; expired credentials are refused until there are new ones', async () => {
  const upload = async () => {
    const { credentials, cos_bucket, cos_app_id } = granted;
    return page.evaluate(
      ([server, token, bucket]) =>
        new Promise<{ progress: number[]; error: any; data: any }>((resolve) => {
          const progress: number[] = [];
          const client = new storage.ObjectStorage({
            server,
            getAuthorization: (_options, callback) =>
              callback({
                TmpSecretId: '',
                TmpSecretKey: '',
                XCosSecurityToken: token,
                StartTime: 0,
                ExpiredTime: 0,
              }),
          });
          client.putObject(
            {
              Bucket: bucket,
              Region: 'ap-shanghai',
              Key: 'big_class/un_t1/file/1/课件 1.txt',
              Body: new File(['x'.repeat(3_000_000)], '课件 1.txt'),
              onProgress: ({ percent }) => progress.push(percent),
            },
            (error, data) => resolve({ progress, error, data }),
          );
        }),
      [cloud.origin, credentials.sessionToken, `${cos_bucket}-${cos_app_id}`] as const,
    );
  };

  let granted = await ask('other/qv.big_class.class.get_cos_token');
  await page.route('**/local/storage/**', (route) => route.abort(), { times: 1 });
  const { progress, error, data } = await upload();
  expect(error).toBeNull();
  expect(progress.at(-1)).toBe(1);
  expect(progress).toEqual([...progress].sort((a, b) => a - b));
  const stored = await fetch(data.Location);
  expect(stored.headers.get('content-type')).toContain('text/plain');
  expect((await stored.text()).length).toBe(3_000_000);

  clockAhead = HOUR_MS;
  const refused = await upload();
  expect(refused.progress).not.toContain(1);
  expect(refused.error).toMatchObject({
    statusCode: 403,
    Code: 'AccessDenied',
    error: { Code: 'AccessDenied' },
  });
  granted = await ask('other/qv.big_class.class.get_cos_token');
  expect((await upload()).error).toBeNull();
});

test('a video goes up, also one that somebody else has stored; without a signature it fails', async () => {
  const { auth } = await ask('get_sig_v4');
  const upload = (signature: string) =>
    page.evaluate(
      ([server, signature]) =>
        new Promise<any>((resolve) => {
          const steps: object[] = [];
          new storage.VideoUploader(server).start({
            videoFile: new File(['moving pictures'], 'film.MP4'),
            getSignature: (callback) => callback(signature),
            progress: (step) => steps.push(step),
            finish: (result) => resolve({ ...result, steps }),
            error: (failure) => resolve({ failure }),
          });
        }),
      [cloud.origin, signature] as const,
    );
  const { videoUrl, fileId, steps } = await upload(auth);
  expect(fileId).toMatch(/^[0-9a-f]{32}$/);
  expect(steps[0]).toEqual({ shacurr: 1, curr: 0 });
  expect(steps.at(-1)).toEqual({ shacurr: 1, curr: 1 });
  expect((await fetch(videoUrl)).headers.get('content-type')).toBe('video/mp4');
  const { auth: another } = await ask('get_sig_v4', 'un_t2');
  expect(await upload(another)).toMatchObject({
    videoUrl: expect.stringMatching(/\/video\/[0-9a-f]{32}\.mp4$/),
  });
  expect(await upload('guess')).toMatchObject({ failure: { message: expect.stringContaining('403') } });
});

test('an upload whose credentials never come fails', async () => {
  vi.useFakeTimers();
  const asked = askCredentials(() => {}, new Error('none'));
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await expect(asked).rejects.toThrow('none');
});
