/*
 * Starts a PageServer over a temporary folder tree and asks it by real HTTP requests. The tree
 * holds a folder of pages, a readable folder of pictures and a file outside both that must stay
 * out of reach. Requests carry the headers of an own page unless a test replaces them, so a
 * refusal can be traced to the one thing that was changed.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openPagePort } from './browser/page-port';
import { PageServer } from './page-server';

const KEY = 'key';
let root: string;
let port: number;
let server: PageServer;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'pages-'));
  await mkdir(join(root, 'pages', 'assets'), { recursive: true });
  await mkdir(join(root, 'pictures'));
  await writeFile(join(root, 'secret.txt'), 'secret');
  await writeFile(join(root, 'pages', 'entrance.html'), 'entrance');
  await writeFile(join(root, 'pages', 'assets', 'entrance-1f.js'), 'script');
  // The name needs encoding in an address, and each digit equals its own offset, which makes
  // ranges easy to read.
  await writeFile(join(root, 'pictures', '图 1.png'), '0123456789');
  // By its name the link lies in the readable folder, but its target does not.
  await symlink(join(root, 'secret.txt'), join(root, 'pictures', 'link.png'));
  const pages = await openPagePort();
  port = pages.port;
  server = new PageServer(pages, {
    pagesFolder: join(root, 'pages'),
    fileKey: KEY,
    policy: {
      readableFolders: () => [join(root, 'pictures')],
      contentPolicy: () => "default-src 'none'",
    },
    // Undefined for any other token makes the server refuse the call.
    call: async (token, body) => (token === 'token' ? `answer to ${body}` : undefined),
  });
});
afterAll(async () => {
  server.close();
  await rm(root, { recursive: true });
});

interface Answer {
  status?: number;
  headers: Record<string, unknown>;
  text: string;
}

function ask(path: string, headers: Record<string, string> = {}, method = 'GET', body = ''): Promise<Answer> {
  // Spread first below, so that a test's own headers win.
  const own = { host: 'app.localhost', 'sec-fetch-site': 'same-origin' };
  return new Promise((done, fail) => {
    const asking = request({ port, path, method, headers: { ...own, ...headers } }, async (response) => {
      let text = '';
      for await (const piece of response) text += piece;
      done({ status: response.statusCode, headers: response.headers, text });
    });
    asking.on('error', fail);
    asking.end(body);
  });
}

const file = (path: string, key = KEY) => `/shell/file?${new URLSearchParams({ path, key })}`;

test('own pages get the pages with their content policy', async () => {
  const { status, text, headers } = await ask('/entrance.html?w=1');
  expect([status, text]).toEqual([200, 'entrance']);
  expect(headers['content-security-policy']).toBe("default-src 'none'");
});

// Pages keep their name from build to build and must be checked again; names under /assets/ are
// cached for a year.
test('what a new build replaces is asked for again, what it renames is kept', async () => {
  const pages = ['/entrance.html', '/assets/entrance-1f.js'].map((path) => ask(path));
  const kept = (await Promise.all(pages)).map(({ headers }) => headers['cache-control']);
  expect(kept).toEqual(['no-cache', 'max-age=31536000, immutable']);
});

test('others get nothing', async () => {
  // The two encoded climbs take different ways: "%2f" survives the address parser and is decoded
  // into a path outside the folder, while "%2e%2e" is already resolved by the parser and leaves
  // just /secret.txt, which is no page.
  const refused: [string, Record<string, string>?, string?][] = [
    ['/entrance.html', { host: `127.0.0.1:${port}` }],
    ['/entrance.html', { 'sec-fetch-site': 'cross-site' }],
    ['/entrance.html', { origin: 'https://known.example' }],
    ['/shell/call', { 'x-shell-token': 'token', origin: 'null' }, 'POST'],
    ['/shell/call', { 'x-shell-token': 'other' }, 'POST'],
    ['/shell/call', {}, 'POST'],
    ['/..%2fsecret.txt'],
    ['/%2e%2e/secret.txt'],
    ['/%'],
    [file(join(root, 'secret.txt'))],
    [file(join(root, 'pictures', '..', 'secret.txt'))],
    [file(join(root, 'pictures', 'link.png'))],
    [file(join(root, 'pictures', '图 1.png'), 'guessed')],
    [file('pictures')],
  ];
  for (const [path, headers, method] of refused) {
    const { status, text } = await ask(path, headers, method);
    // The path stands on both sides so that a failure names its case.
    expect([path, text]).toEqual([path, '']);
    expect(status).toBeGreaterThanOrEqual(400);
  }
  // The same call with the right token succeeds, so the refusals above do not come from a broken
  // route.
  expect((await ask('/shell/call', { 'x-shell-token': 'token' }, 'POST', 'me')).text).toBe('answer to me');
});

test('local files come by path or address, whole or in parts', async () => {
  const path = join(root, 'pictures', '图 1.png');
  expect((await ask(file(path))).headers).toMatchObject({
    'content-type': 'image/png',
    'content-length': '10',
  });
  // The same file named by a file: address, in which the space and the sign are percent-encoded.
  const address = file(pathToFileURL(path).href);
  // Ten bytes have offsets 0 to 9: "7-" runs to the end, and "10-" begins just past it.
  for (const [range, status, text] of [
    ['bytes=2-4', 206, '234'],
    ['bytes=7-', 206, '789'],
    ['bytes=10-', 416, ''],
  ] as const) {
    const answer = await ask(address, { range });
    expect([range, answer.status, answer.text]).toEqual([range, status, text]);
  }
});
