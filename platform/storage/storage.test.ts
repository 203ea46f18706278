import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bundleForPage, startTestPages, type TestPages } from '../../tests/support/pages';
import { startLocalCloud, type LocalCloud } from '../local-cloud/server';
import { askCredentials } from './credentials';
import type { WayName } from './testing/page';

declare const storage: typeof import('./testing/page');

const HOUR_MS = 60 * 60_000;
/** More than one slice. */
const FILE_BYTES = 1_500_000;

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
  page = await pages.open({ script: await bundleForPage('platform/storage/testing/page.ts', 'storage') });
});
afterAll(async () => {
  await pages.close();
  await cloud.close();
  await rm(folder, { recursive: true });
});

const upload = (...order: Parameters<typeof storage.upload>) =>
  page.evaluate((order) => storage.upload(...order), order);

/** The second provider's uploads reject, those of the first call back. */
const isSecond = (way: WayName) => way === 'Aliyun' || way.startsWith('the second');

async function ask(path: string, person = 'un_t1') {
  const token = cloud.services.world.startSession(person);
  const { data } = await (await fetch(`${cloud.origin}/${path}?token=${token}`)).json();
  return data;
}

test.each<WayName>([
  'the platform',
  'Tencent Cloud',
  'Tencent Cloud, in slices',
  'the second provider on the platform',
  'Aliyun',
])(
  'a file goes to %s with progress, also over a broken connection; expired credentials are refused until there are new ones',
  async (way) => {
    let grant = await ask('other/qv.big_class.class.get_cos_token');
    const send = () => upload(way, cloud.origin, grant, `big_class/un_t1/file/${way}/课件 1.txt`, FILE_BYTES);

    await page.route('**/local/storage/**', (route) => route.abort(), { times: 1 });
    const { progress, ...stored } = await send();
    expect(stored).toEqual({ type: expect.stringContaining('text/plain'), size: FILE_BYTES });
    expect(progress.at(-1)).toBe(1);
    expect(progress).toEqual([...progress].sort((a, b) => a - b));

    clockAhead += HOUR_MS;
    const refused = await send();
    expect(refused.progress).not.toContain(1);
    expect(refused.error).toMatchObject(
      isSecond(way)
        ? { status: 403 }
        : { statusCode: 403, Code: 'AccessDenied', error: { Code: 'AccessDenied' } },
    );
    grant = await ask('other/qv.big_class.class.get_cos_token');
    expect(await send()).toMatchObject({ size: FILE_BYTES });
  },
);

test.each<WayName>(['Tencent Cloud', 'Aliyun'])(
  'without a connection an upload to %s ends with status 0',
  async (way) => {
    const grant = await ask('other/qv.big_class.class.get_cos_token');
    const { error } = await upload(way, 'http://127.0.0.1:1', grant, 'big_class/un_t1/file/1/notes.txt', 10);
    expect(error).toMatchObject(isSecond(way) ? { status: 0 } : { statusCode: 0, Code: 'NetworkError' });
  },
);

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
