/*
 * Exercises a running shell from end to end, from framed outside pages and local pictures to
 * shortcuts, displays and processor use. One shell with its `room` page is shared by the tests,
 * beside a local HTTP server that plays the outside sites and keeps the headers of each request.
 * The tests act in pages through `client.run` and `client.command`, then check what the page,
 * `client.shell` or the server saw. Those that open a `preview` destroy it at their end, so it
 * doesn't disturb the next ones.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShell, type TestShell } from '../../tests/support/shell';
import { until } from '../../tests/support/until';

let client: TestShell;
let outside: Server;
let origin: string;
let videoOrigin: string;
/**
 * Keyed by path without the host, so tests need paths of their own; a repeated path keeps the
 * latest headers.
 */
const asked = new Map<string, IncomingHttpHeaders>();

beforeAll(async () => {
  outside = createServer((request, response) => {
    asked.set(request.url!, request.headers);
    response.setHeader('access-control-allow-origin', '*');
    response.setHeader('content-type', 'text/html');
    response.end('<title>shop</title>');
  });
  await new Promise<void>((done) => outside.listen(0, '127.0.0.1', done));
  const { port } = outside.address() as AddressInfo;
  // Two host names on one port give two origins that the same server answers.
  origin = `http://shop.localhost:${port}`;
  videoOrigin = `http://video.localhost:${port}`;
  client = await startTestShell(
    { room: '', preview: '' },
    {
      switches: ['--screen-info={1920x1080}{1920,0 1280x720}', '--use-fake-ui-for-media-stream'],
      policy: {
        mayMessage: () => true,
        // A function, because `client` is only assigned once the shell has started.
        readableFolders: () => [join(client.folder, 'pictures')],
        contentPolicy: () => `frame-src ${origin}`,
        refererHosts: () => [new URL(videoOrigin).hostname],
      },
    },
  );
  await client.open('room');
});
afterAll(async () => {
  await client.close();
  outside.close();
});

test('a page that holds an outside frame leaves it to main', async () => {
  const window = await client.open('preview', { frameUserAgent: 'Phone' });
  expect(await window.runInFrame('1')).toBeUndefined();
  await client.shell.setFrameCookie(origin, 'ko_token', 'secret');
  // Listening starts before the frame is added, so that even a quick load can't be missed.
  const loaded = new Promise<string>((done) => window.on('frame-loaded', done));
  await client.run(
    'preview',
    `{ const frame = document.createElement('iframe'); frame.src = '${origin}/live'; document.body.append(frame) }`,
  );
  expect(await loaded).toBe(`${origin}/live`);
  expect(asked.get('/live')).toMatchObject({ 'user-agent': 'Phone', cookie: 'ko_token=secret' });
  expect(await window.runInFrame(`document.title + typeof shell + typeof __shellSend`)).toBe(
    'shopundefinedundefined',
  );
  // dispatchEvent returns false when a listener has cancelled the event, so false shows that
  // zooming with the wheel is stopped inside the frame too.
  const zoom = `dispatchEvent(new WheelEvent('wheel', { ctrlKey: true, cancelable: true }))`;
  expect(await window.runInFrame(zoom)).toBe(false);

  // Frames keep to the known servers even when they move on by themselves.
  await window.runInFrame(`void (location.href = '${origin.replace('shop', 'other')}/elsewhere')`);
  await until(async () => (await window.runInFrame('location.href')) !== `${origin}/live`);
  // The other host name leads to the same server, which would have noted the path if the request
  // had gone out.
  expect(asked.has('/elsewhere')).toBe(false);
  await window.destroy();
});

test('the video host gets its own origin as referer, others do not', async () => {
  await client.run(
    'room',
    `Promise.all([fetch('${videoOrigin}/film'), fetch('${origin}/text')]).then(() => 0)`,
  );
  expect(asked.get('/film')?.referer).toBe(`${videoOrigin}/`);
  expect(asked.get('/text')?.referer).toBe('http://app.localhost/');
});

test('local pictures show in pages and can be read from a canvas', async () => {
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
    'base64',
  );
  const folder = join(client.folder, 'pictures');
  await mkdir(folder);
  // The space and the non-ASCII character make the picture depend on correct escaping of its
  // address.
  await writeFile(join(folder, '图 1.png'), picture);
  // getImageData throws when the canvas is tainted by a foreign origin, so a result proves that
  // the pixels can be read, not just shown. Alpha above 0 means that something was drawn.
  const draw = (address: string) => `(async () => {
    const image = new Image();
    image.src = shell.fileUrl(${JSON.stringify(address)});
    await image.decode();
    const context = document.createElement('canvas').getContext('2d');
    context.drawImage(image, 0, 0);
    return context.getImageData(0, 0, 1, 1).data[3] > 0;
  })()`;
  expect(await client.run('room', draw(join(folder, '图 1.png')))).toBe(true);
  expect(await client.run('room', draw(`file://${folder}/图 1.png`))).toBe(true);
  await expect(client.run('room', draw(join(client.folder, 'room.html')))).rejects.toThrow();
  expect(await client.run('room', `shell.fileUrl('https://a.example/b.png')`)).toBe(
    'https://a.example/b.png',
  );
});

test("shortcuts reach main from any page, the browser's own keys nobody", async () => {
  let count = 0;
  client.shell.registerShortcut('CommandOrControl+Shift+A', () => count++);
  const page = await client.open('preview');
  const press = (key: string, modifiers: number) =>
    client.command('preview', 'Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      key,
      code: `Key${key.toUpperCase()}`,
      windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0),
      modifiers,
    });
  // Modifier bits of the DevTools protocol: 2 for Control and 8 for Shift, so both together are
  // 10.
  const [control, shift] = [2, 8];
  await press('A', control + shift);
  await until(() => count === 1);
  // A reload would discard this mark; finding it at the end shows that Ctrl+R did nothing.
  await client.run('preview', 'void (window.isOld = true)');
  await press('r', control);
  await press('a', control);
  client.shell.unregisterShortcuts();
  await press('A', control + shift);
  expect(await client.run('preview', 'isOld')).toBe(true);
  expect(count).toBe(1);
  await page.destroy();
});

test('a pinch on a touchpad magnifies no page', async () => {
  const pinch = { x: 200, y: 200, scaleFactor: 2, gestureSourceType: 'mouse' };
  await client.command('room', 'Input.synthesizePinchGesture', pinch);
  expect(await client.run('room', 'visualViewport.scale')).toBe(1);
});

test('an unlocked screen is told once, however many pages are open', async () => {
  const page = await client.open('preview');
  let count = 0;
  client.shell.on('resume', () => count++);
  // Both pages go from locked to unlocked, so each of them could report the same change.
  for (const isScreenUnlocked of [false, true]) {
    const state = { isUserActive: true, isScreenUnlocked };
    const commands = ['room', 'preview'].map((name) =>
      client.command(name, 'Emulation.setIdleOverride', state),
    );
    await Promise.all(commands);
  }
  await until(() => count > 0);
  // The wait above ends at the first event; a duplicate gets 300 ms to show up.
  await new Promise((done) => setTimeout(done, 300));
  expect(count).toBe(1);
  await page.destroy();
});

test('displays and what can be shared of them are known at once', async () => {
  expect(client.shell.displays().map(({ bounds }) => bounds)).toEqual([
    { x: 0, y: 0, width: 1920, height: 1080 },
    { x: 1920, y: 0, width: 1280, height: 720 },
  ]);
  const room = await until(() => {
    const sources = client.shell.captureSources('others', true);
    expect(sources.map(({ type }) => type)).toEqual([1, 1, 0, 0]);
    return sources.find(({ name, thumbnail }) => name === 'room' && thumbnail);
  });
  expect(room.thumbnail).toMatch(/^data:image\/jpeg;base64,/);
  expect(client.shell.captureSources('others', false).map(({ type }) => type)).toEqual([1, 1, 0]);

  const window = client.shell.windowById(1)!;
  await window.hide();
  // Hiding the window takes one entry of type 0 off the list: [1, 1, 0, 0] becomes [1, 1, 0].
  expect(client.shell.captureSources('others', true).map(({ type }) => type)).toEqual([1, 1, 0]);
  await window.show();
});

test('the use of the processor is that of the asking page', async () => {
  const room = client.shell.windowById(1)!;
  await until(async () => {
    // Keeps the page busy for 300 ms in each round. The braces keep `end` local, since a top-level
    // const couldn't be declared again in the next round.
    await client.run('room', `{ const end = Date.now() + 300; while (Date.now() < end); }`);
    return client.shell.pageCpu(room) > 10;
  });
});
