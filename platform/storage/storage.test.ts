/*
 * Uploads files from a real browser page to a local cloud and checks what is stored, how progress
 * runs and how failures end. Test code runs in Node, while `storage` lives in the page and is
 * reached through `page.evaluate`. Broken lines, lost answers and refusals are staged with
 * `page.route`, and ended credentials by moving the cloud's clock. Folder, cloud, page and clock
 * are shared by the tests, so each asks for its own grant and uses keys that its routes match. The
 * last two tests need no page and run on fake timers.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page, Route } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bundleForPage, startTestPages, type TestPages } from '../../tests/support/pages';
import { startLocalCloud, type LocalCloud } from '../local-cloud/server';
import { askCredentials } from './credentials';
import type { WayName } from './testing/page';
import { unlessSilent } from './transfer';

/**
 * Types only: the bundle defines this name in the browser, so it may be used just inside functions
 * given to `page.evaluate`.
 */
declare const storage: typeof import('./testing/page');

const HOUR_MS = 60 * 60_000;
/** More than one slice. */
const FILE_BYTES = 1_500_000;

let folder: string;
let cloud: LocalCloud;
let pages: TestPages;
let page: Page;
/**
 * Added to the cloud's time. It only grows, so a grant from before a jump stays an hour too old
 * for the rest of the run.
 */
let clockAhead = 0;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'storage-'));
  // Reads `clockAhead` at each call, so a later jump reaches the cloud that is already running.
  const now = () => Date.now() + clockAhead;
  [cloud, pages] = await Promise.all([
    startLocalCloud({ port: 0, dataFolder: folder, testMode: true, now }),
    startTestPages(),
  ]);
  page = await pages.open({ script: await bundleForPage('platform/storage/testing/page.ts', 'storage') });
});
// The folder goes last, once the cloud that keeps its data there is closed.
afterAll(async () => {
  await pages.close();
  await cloud.close();
  await rm(folder, { recursive: true });
});

/**
 * The arguments travel as data, because a function sent to the page cannot see variables of this
 * file.
 */
const upload = (...order: Parameters<typeof storage.upload>) =>
  page.evaluate((order) => storage.upload(...order), order);

/** The second provider's uploads reject, those of the first call back. */
const isSecond = (way: WayName) => way === 'Aliyun' || way.startsWith('the second');

/**
 * Starts a new session for each call, so no token from before a clock jump is used again.
 */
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

    // Breaks only the first storage request; the upload has to recover without help from the test.
    await page.route('**/local/storage/**', (route) => route.abort(), { times: 1 });
    const { progress, ...stored } = await send();
    expect(stored).toEqual({ type: expect.stringContaining('text/plain'), size: FILE_BYTES });
    expect(progress.at(-1)).toBe(1);
    // Equal to its own sorted copy means that progress never falls back, even when a second try
    // starts from 0.
    expect(progress).toEqual([...progress].sort((a, b) => a - b));

    // The old grant is kept on purpose: after this hour the cloud must refuse it, and progress may
    // not reach 1 for a file that was not taken.
    clockAhead += HOUR_MS;
    const refused = await send();
    expect(refused.progress).not.toContain(1);
    // The second provider's error arrives with its bare `status`; the callback ways give the
    // object that `describe` builds, with the code in two places.
    expect(refused.error).toMatchObject(
      isSecond(way)
        ? { status: 403 }
        : { statusCode: 403, Code: 'AccessDenied', error: { Code: 'AccessDenied' } },
    );
    grant = await ask('other/qv.big_class.class.get_cos_token');
    expect(await send()).toMatchObject({ size: FILE_BYTES });
  },
);

test.each<WayName>(['the platform', 'Tencent Cloud', 'Tencent Cloud, in slices', 'Aliyun'])(
  'an upload to %s that is cancelled ends',
  async (way) => {
    const grant = await ask('other/qv.big_class.class.get_cos_token');
    // No request is answered any more.
    await page.route('**/in-vain.txt**', () => page.evaluate(() => storage.cancel()));
    // `as const` keeps this a tuple, which spreading into `uploadInVain` requires.
    const order = [way, cloud.origin, grant, 'big_class/un_t1/file/1/in-vain.txt'] as const;
    expect(await page.evaluate((order) => storage.uploadInVain(...order), order)).toBe('failed');
    // The page outlives the case, so its route must be taken away before the next one adds its
    // own.
    await page.unroute('**/in-vain.txt**');
  },
);

test('without a connection an upload that need not wait ends with status 0', async () => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  const key = 'big_class/un_t1/file/1/notes.txt';
  // Not a patient way, so `repeated` has no pauses and the first failure is final.
  const { error } = await upload('Tencent Cloud', 'http://127.0.0.1:1', grant, key, 10);
  expect(error).toMatchObject({ statusCode: 0, Code: 'NetworkError' });
});

/** More than one piece. */
const FILM_BYTES = 9_000_000;
/** Longer than the SDKs of clouds try again. */
const BREAK_MS = 4_000;

test('after a break a film goes on where it was; old signatures are renewed, and a wrong one is refused', async () => {
  const film = (signatures: string[]) =>
    page.evaluate((order) => storage.uploadFilm(...order), [cloud.origin, signatures, FILM_BYTES] as const);
  // One signature is taken before the clock moves and one after it, so the upload starts with an
  // old one and must ask again.
  const { auth } = await ask('get_sig_v4');
  clockAhead += HOUR_MS;
  const { auth: newer } = await ask('get_sig_v4');

  const pieces: string[] = [];
  await page.route('**/local/storage/video/**partNumber**', (route) => {
    pieces.push(new URL(route.request().url()).searchParams.get('partNumber')!);
    // Counts requests, not pieces: the second request is cut, so piece 2 comes again as the third,
    // which gives 1, 2, 2, 3.
    return pieces.length === 2 ? route.abort() : route.continue();
  });
  const { progress, ...stored } = await film([auth, newer]);
  expect(stored).toEqual({ type: 'video/mp4', size: FILM_BYTES });
  expect(pieces).toEqual(['1', '2', '2', '3']);
  expect(progress.at(-1)).toBe(1);
  expect(progress).toEqual([...progress].sort((a, b) => a - b));
  // A lone signature is handed out again at each request for one, so renewal cannot help here.
  expect(await film(['guess'])).toMatchObject({ error: { status: 403 } });
});

test('after a break a large file goes on where it was, though its credentials have ended', async () => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  const pieces: string[] = [];
  await page.route('**/large.txt?**partNumber**', (route) => {
    pieces.push(new URL(route.request().url()).searchParams.get('partNumber')!);
    if (pieces.length !== 2) return route.continue();
    // The credentials end in the middle of the file, together with the break, and this way has no
    // means to ask for others.
    clockAhead += HOUR_MS;
    return route.abort();
  });
  let isAnswerLost = false;
  await page.route('**/large.txt?uploadId**', async (route) => {
    if (isAnswerLost) return route.continue();
    isAnswerLost = true;
    // The cloud does carry out the request; only its answer is lost. The upload must then find out
    // that the file is there.
    await route.fetch();
    return route.abort();
  });
  const way = 'the second provider on the platform';
  const stored = await upload(way, cloud.origin, grant, 'big_class/un_t1/file/1/large.txt', FILM_BYTES);
  expect([stored.size, pieces]).toEqual([FILM_BYTES, ['1', '2', '2', '3']]);
});

const PATIENT_WAYS: WayName[] = ['Tencent Cloud, patiently', 'Aliyun'];

test.each(PATIENT_WAYS)('after a break that %s does not outlast by itself a file goes on', async (way) => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  const pieces: string[] = [];
  // Undefined before the break, true during it, false after it. The break can begin only from
  // undefined, so it happens once.
  let isDown: boolean | undefined;
  let type: string | undefined;
  await page.route('**/break.txt**', (route) => {
    // The request that opens an upload in pieces carries `uploads` in its query, and the file's
    // type has to be named there.
    if (/\?uploads\b/.test(route.request().url())) type = route.request().headers()['content-type'];
    if (pieces.length === 2 && isDown === undefined) {
      isDown = true;
      setTimeout(() => (isDown = false), BREAK_MS);
    }
    if (isDown) return route.abort();
    const piece = new URL(route.request().url()).searchParams.get('partNumber');
    // Reached only by requests that are let through, so tries during the break are not counted.
    if (piece) pieces.push(piece);
    return route.continue();
  });
  const key = `big_class/un_t1/file/${way}/break.txt`;
  const { progress, ...stored } = await upload(way, cloud.origin, grant, key, FILM_BYTES);
  expect(stored).toEqual({ type: expect.stringContaining('text/plain'), size: FILM_BYTES });
  expect(progress).toEqual([...progress].sort((a, b) => a - b));
  // `false` proves that the break began and ended; pieces 1 and 2, stored before it, may not be
  // sent again.
  expect([isDown, pieces.filter((piece) => piece <= '2')]).toEqual([false, ['1', '2']]);
  // Clouds don't guess it from the name.
  expect(type).toContain('text/plain');
  await page.unroute('**/break.txt**');
});

test('a small file whose line falls silent is sent again', async () => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  let tries = 0;
  // Must come before the upload, so that the timer that waits for signs of life runs on the page's
  // controlled clock.
  await page.clock.install();
  // The first request is never answered.
  await page.route('**/silent.txt**', (route) => {
    if (route.request().method() !== 'PUT') return route.continue();
    tries += 1;
    // 61 seconds pass the limit of 60 in `unlessSilent`, which fails the first try with status 0;
    // `repeated` then sends the file again.
    return tries > 1 ? route.continue() : page.clock.fastForward(61_000);
  });
  const key = 'big_class/un_t1/file/1/silent.txt';
  expect(await upload('Tencent Cloud, patiently', cloud.origin, grant, key, 10)).toMatchObject({ size: 10 });
  expect(tries).toBe(2);
});

test('credentials that end before the last piece has arrived are asked for again', async () => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  const pieces: string[] = [];
  await page.route('**/renewed.txt?**partNumber**', (route) => {
    pieces.push(new URL(route.request().url()).searchParams.get('partNumber')!);
    // The refusal is made up here, so the same credentials work when the upload asks for them
    // again and repeats piece 2.
    return pieces.length === 2 ? route.fulfill({ status: 403 }) : route.continue();
  });
  const key = 'big_class/un_t1/file/1/renewed.txt';
  await upload('Tencent Cloud, patiently', cloud.origin, grant, key, FILM_BYTES);
  expect(pieces).toEqual(['1', '2', '2', '3']);
});

test.each(PATIENT_WAYS)('to %s a file goes whole when pieces are refused', async (way) => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  // Refuses whatever has a query, as requests for pieces do; a whole file is put without one and
  // passes.
  const refuse = vi.fn((route: Route) => route.fulfill({ status: 403 }));
  await page.route('**/whole.txt?**', refuse);
  const key = `big_class/un_t1/file/${way}/whole.txt`;
  expect(await upload(way, cloud.origin, grant, key, FILM_BYTES)).toMatchObject({ size: FILM_BYTES });
  // Without this the test would also pass if pieces had never been tried.
  expect(refuse).toHaveBeenCalled();
  await page.unrouteAll();
});

test.each(PATIENT_WAYS)('a file that %s has stored counts, though the last answer is lost', async (way) => {
  const grant = await ask('other/qv.big_class.class.get_cos_token');
  let ends = 0;
  await page.route('**/last.txt?**', async (route) => {
    // Pieces are not sent by POST, and the opening request has no `uploadId=` yet, so this singles
    // out the closing one.
    const isEnd = route.request().method() === 'POST' && route.request().url().includes('uploadId=');
    if (!isEnd) return route.continue();
    ends += 1;
    // Clouds forget an upload once its file is whole.
    if (ends > 1) return route.fulfill({ status: 404 });
    // Only browsers find a host whose name begins with the bucket's.
    await route.fetch({
      url: route
        .request()
        .url()
        .replace(/\/\/[^:]+/, '//127.0.0.1'),
    });
    return route.abort();
  });
  const key = `big_class/un_t1/file/${way}/last.txt`;
  expect(await upload(way, cloud.origin, grant, key, FILM_BYTES)).toMatchObject({ size: FILM_BYTES });
  // More than one closing request shows that the lost answer was followed by a retry, which got
  // the 404.
  expect(ends).toBeGreaterThan(1);
  await page.unrouteAll();
});

test('a piece that stands still is given up, a slow one is not', async () => {
  vi.useFakeTimers();
  // Each sign starts the 60 seconds anew: the one at 50,000 moves the end to 110,000, the one at
  // 100,000 to 160,000.
  const signs = [50_000, 100_000];
  const sent = unlessSilent((isAlive) => {
    for (const time of signs) setTimeout(isAlive, time);
    return new Promise(() => {});
  });
  // Caught before time moves, so the rejection is never left unhandled. `begin` is set by the time
  // this callback reads it.
  const ended = sent.catch(({ status }) => [status, Date.now() - begin]);
  const begin = Date.now();
  await vi.advanceTimersByTimeAsync(200_000);
  vi.useRealTimers();
  expect(await ended).toEqual([0, 160_000]);
});

test('an upload whose credentials never come fails', async () => {
  vi.useFakeTimers();
  const asked = askCredentials(() => {}, new Error('none'));
  // Fires the limit inside `askCredentials`, which then rejects with the very error it was given.
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await expect(asked).rejects.toThrow('none');
});
