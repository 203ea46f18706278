/*
 * Drives a running test shell with real browser windows and checks what its windows do for the
 * program, the user and the page. One shell, its first window `room` and a small server outside
 * are shared by the tests, which act through the window objects or send browser commands past
 * them, as a user would. Much of the outcome arrives later, so it is polled or awaited as an
 * event. The order of the tests counts: window numbers and page names go on from one to the next,
 * and the last test destroys `room`.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestShell, type TestShell } from '../../tests/support/shell';
import { until } from '../../tests/support/until';

let client: TestShell;
let outside: Server;
let outsideAddress: string;
/**
 * Shared by the whole run: the navigation test compares the full list, so an earlier test must not
 * make requests to this server.
 */
const outsideRequests: string[] = [];

beforeAll(async () => {
  outside = createServer((request, response) => {
    outsideRequests.push(`${request.method} ${request.url}`);
    const isPicture = request.url === '/picture';
    response.setHeader('content-type', isPicture ? 'image/png' : 'text/html');
    response.end(isPicture ? 'picture' : '<title>outside</title>');
  });
  // Port 0 lets the system pick a free port, so the address is known only after listening has
  // begun.
  await new Promise<void>((done) => outside.listen(0, '127.0.0.1', done));
  outsideAddress = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  const page = `<script>shell.on('ask', (event, question) => shell.send('answer', eval(question)))</script>`;
  client = await startTestShell({ room: page, child: page, other: page });
  await client.open('room');
});
afterAll(async () => {
  await client.close();
  outside.close();
});

const run = (page: string, expression: string) => client.run(page, expression);
/**
 * A page whose script is blocked or whose process has ended cannot work out the sum.
 */
const isAlive = async (page: string) => (await run(page, '1 + 1')) === 2;

test('the user closes a window only when its guard agrees', async () => {
  const window = await client.open('child');
  const contentId = window.contentId;
  let asked = 0;
  let mayClose = false;
  window.setCloseGuard(() => {
    asked++;
    return mayClose;
  });
  // The close button and `Page.close` go the same way.
  await client.command('child', 'Page.close');
  // The command can return before the guard has been asked, hence the wait. The close by program
  // below is checked at once, since its promise covers the question.
  await until(() => asked === 1);
  await window.close();
  expect(asked).toBe(2);
  expect(window.isDestroyed()).toBe(false);
  expect(await isAlive('child')).toBe(true);

  // Loading anew is no closing, and the new page is guarded like the old one.
  await run('child', 'location.reload()');
  await until(async () => (await run('child', 'document.readyState')) === 'complete');
  await client.command('child', 'Page.close');
  // A third question shows that the new document still holds back its closing. The window
  // simulates a user gesture after each load for this, as the browser would otherwise skip the
  // question.
  await until(() => asked === 3);

  mayClose = true;
  // Listens before the command, else the event could pass unnoticed.
  const closed = new Promise<void>((done) => window.on('closed', done));
  await client.command('child', 'Page.close');
  await closed;
  expect(window.isDestroyed()).toBe(true);
  expect(client.shell.windowById(contentId)).toBeUndefined();
  // Numbers are not reused: the next window gets the following one, which the line below relies
  // on.
  expect((await client.open('child')).contentId).toBeGreaterThan(contentId);
  await client.shell.windowById(contentId + 1)!.destroy();
});

test('a window has the place, size and state that it was given, and tells of changes', async () => {
  const window = await client.open('child', {
    x: 60,
    y: 50,
    width: 420,
    height: 240,
    frame: false,
    show: false,
  });
  const events: string[] = [];
  for (const name of ['show', 'hide', 'maximize', 'unmaximize', 'minimize', 'restore'] as const) {
    window.on(name, () => events.push(name));
  }
  expect([window.isVisible(), window.isMinimized()]).toEqual([false, false]);
  // Maximising a hidden window does not show it; the event list below has `maximize` before
  // `show`.
  await window.maximize();
  await window.show();
  expect([window.isVisible(), window.isMaximized()]).toEqual([true, true]);
  await window.unmaximize();
  // Without a frame the page covers the whole window, so content bounds equal the bounds it was
  // opened with.
  expect(window.getContentBounds()).toEqual({ x: 60, y: 50, width: 420, height: 240 });

  await window.hide();
  // Only x and width are given, and the window is hidden: y = 50 and height = 240 must survive.
  await window.setBounds({ x: 10, width: 500 });
  await window.showInactive();
  await until(() => window.getBounds().width === 500);
  expect(window.getBounds()).toEqual({ x: 10, y: 50, width: 500, height: 240 });
  await window.minimize();
  expect([window.isVisible(), window.isMinimized()]).toEqual([false, true]);
  await window.restore();
  // Minimising makes the window invisible but counts as `minimize` alone, and coming back as
  // `restore` alone, without an extra `hide` or `show`.
  expect(events).toEqual(['maximize', 'show', 'unmaximize', 'hide', 'show', 'minimize', 'restore']);

  await window.maximize();
  await window.setFullScreen(true);
  await window.setFullScreen(false);
  // Leaving full screen leads back to the state before it, not to the normal size.
  expect(window.isMaximized()).toBe(true);
  await window.setFullScreen(true);
  await window.hide();
  // Hiding keeps the full screen state, so that showing the window again restores it.
  expect([window.isVisible(), window.isFullScreen()]).toEqual([false, true]);
  await window.show();
  expect([window.isVisible(), window.isFullScreen()]).toEqual([true, true]);
  await window.minimize();
  expect(window.isMinimized()).toBe(true);
  await window.destroy();
});

test('a minimised window is captured as it would look, and is known to be back as soon as the user opens it', async () => {
  const window = await client.open('other');
  // Gives undefined while there is no new frame, so waiting for it means waiting for a fresh
  // picture.
  const take = () => window.nextPicture({ width: 200, height: 200 });
  const paint = (colour: string) => run('other', `void (document.body.style.background = '${colour}')`);
  await until(take);
  await window.minimize();
  const events: string[] = [];
  for (const name of ['minimize', 'restore'] as const) window.on(name, () => events.push(name));
  // The first request after minimising switches on focus emulation, after which the page no longer
  // takes itself for hidden.
  take();
  await until(() => run('other', '!document.hidden'));
  take();
  // The browser pauses at two unacknowledged frames; three changes in a row therefore show that
  // acknowledging goes on while the window is minimised.
  for (const colour of ['red', 'green', 'blue']) {
    await paint(colour);
    await until(take);
  }

  const { windowId } = await client.command('other', 'Browser.getWindowForTarget');
  // Restores the window past the shell, as the taskbar would. Under focus emulation the page does
  // not report this.
  await client.command('other', 'Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  // Each request also reads the window's state anew, so polling without it would not notice the
  // return.
  await until(() => (take(), window.isVisible()));
  await window.minimize();
  expect(events).toEqual(['restore', 'minimize']);
  await window.destroy();
});

test('sizes that the user may not give are set back', async () => {
  const window = await client.open('child', { width: 500, height: 400, minWidth: 400, minHeight: 300 });
  // Resizes past the size rules, like a user pulling at the edge: the size that the program gave
  // last stays as it was.
  const pull = async (width: number, height: number) => {
    const { windowId } = await client.command('child', 'Browser.getWindowForTarget');
    await client.command('child', 'Browser.setWindowBounds', { windowId, bounds: { width, height } });
  };
  const isSize = (width: number, height: number) => () => {
    const bounds = window.getBounds();
    return bounds.width === width && bounds.height === height;
  };
  await pull(350, 500);
  // Only the width is below its minimum: 350 becomes 400, while the height of 500 stays.
  await until(isSize(400, 500));
  // From here on the window is fixed at its present 400 by 500.
  await window.setResizable(false);
  await pull(600, 600);
  // The pulled size has to be seen first; otherwise the next wait could succeed before the pull
  // has taken effect.
  await until(isSize(600, 600));
  await until(isSize(400, 500));
  await window.maximize();
  // A fixed window may not fill the screen either, so it is set back to normal once it has come to
  // rest.
  await until(() => !window.isMaximized());
  await until(isSize(400, 500));

  // For a small screen the program goes below them itself, and nothing may pull the window back.
  await window.setResizable(true);
  await window.setBounds({ width: 380, height: 280 });
  const sizes: number[] = [];
  window.on('resize', () => sizes.push(window.getBounds().width));
  await pull(360, 500);
  await until(isSize(380, 500));
  // The effective minimum is the smaller of 400 and the 380 that the program gave. The pull to 360
  // is thus corrected once, to 380, and not to 400.
  expect(sizes).toEqual([360, 380]);
  await window.setMinimumSize({ width: 450, height: 300 });
  // A new minimum enlarges the window at once: 380 grows to 450, and the height of 500 already
  // exceeds 300.
  await until(isSize(450, 500));
  await window.destroy();
});

test('the edges of a window are in reach on a small screen', async () => {
  const { workArea } = client.shell.primaryDisplay();
  const tooLarge = { width: workArea.width + 100, height: workArea.height + 100 };
  const window = await client.open('child', { ...tooLarge, frame: false });
  // On opening, the size is cut to the work area.
  expect(window.getContentBounds()).toEqual(workArea);
  await window.setContentSize(tooLarge);
  await window.center();
  // Centring with a room of -100 would give floor(-100 / 2 / 4) × 4 = -52; it is raised to 0,
  // which keeps the top left corner on the screen.
  expect(window.getBounds()).toMatchObject({ x: workArea.x, y: workArea.y });
  await window.destroy();
});

test('a window of a fixed size is scaled to a small screen, with its page as large as it was made', async () => {
  const { workArea } = client.shell.primaryDisplay();
  const size = { width: workArea.width + 200, height: workArea.height / 2 };
  const window = await client.open('child', { width: 300, height: 200, resizable: false });
  const inside = () => run('child', '({ width: innerWidth, height: innerHeight })');
  await window.setContentSize(size);
  await window.center();
  const { x, width, height } = window.getBounds();
  // Compares the proportions to one decimal place, since scaling to whole pixels shifts them
  // slightly.
  expect([x, width, Math.round((width / height) * 10)]).toEqual([
    workArea.x,
    workArea.width,
    Math.round((size.width / size.height) * 10),
  ]);
  // The page still measures its full size, although its window is smaller: it is scaled down, not
  // cut off.
  expect(await inside()).toEqual(size);
  await window.setContentSize({ width: 300, height: 200 });
  // The page learns of its new size later than the window does.
  await until(async () => (await inside()).width === 300);
  expect(window.getContentBounds()).toMatchObject({ width: 300, height: 200 });
  await window.destroy();
});

test('a window comes back when its display is unplugged, but not one that its user has put beside it', async () => {
  const { width } = client.shell.primaryDisplay().bounds;
  // Adjoins the right edge of the first display.
  const second = { left: width, top: 0, width: 1280, height: 720 };
  const { screenInfo } = await client.command('room', 'Emulation.addScreen', second);
  await until(() => client.shell.displays().length === 2);
  const size = { width: 500, height: 300 };
  const lost = await client.open('child', { x: width + 100, y: 60, ...size });
  // Children open on their parent's display.
  const minimized = await client.open('other', { parent: lost, ...size });
  // The middle of the second display: width + (1280 - 500) / 2 = width + 390, not the parent's own
  // place at width + 100.
  await until(() => minimized.getBounds().x === width + (second.width - size.width) / 2);
  await minimized.minimize();
  const { windowId } = await client.command('room', 'Browser.getWindowForTarget');
  // At -500 with a width of 500 the window lies wholly to the left of the first display, put there
  // past the shell as by its user.
  await client.command('room', 'Browser.setWindowBounds', { windowId, bounds: { left: -500, ...size } });
  const room = client.shell.windowById(1)!;
  const events: string[] = [];
  for (const [name, window] of Object.entries({ lost, minimized, room })) {
    window.on('brought-back', () => events.push(name));
  }

  await client.command('room', 'Emulation.removeScreen', { screenId: screenInfo.id });
  // Only the visible window returns at once; the minimised one follows when it is restored.
  await until(() => events.length === 1);
  // Moved just far enough to lie within the remaining display, against its right edge; y is kept.
  expect(lost.getBounds()).toEqual({ x: width - size.width, y: 60, ...size });
  await minimized.restore();
  await until(() => events.length === 2);
  expect(minimized.getBounds()).toMatchObject({ x: width - size.width, ...size });
  expect([events, room.getBounds().x]).toEqual([['lost', 'minimized'], -500]);
  await Promise.all([lost.destroy(), minimized.destroy()]);
});

test('a page that replaces window.open gets hold of no other window', async () => {
  // Had the shell opened its window through this replacement, `taken` would now hold it.
  await run('room', `window.before = open; open = (...values) => (window.taken = before(...values))`);
  const window = await client.open('child');
  // Puts the original function back, because later tests use the same page.
  expect(await run('room', 'open = before; typeof taken')).toBe('undefined');
  await window.destroy();
});

test('children go with their parent', async () => {
  const parent = await client.open('other');
  const child = await client.open('child', { parent });
  await parent.minimize();
  // The parent's promise does not cover its children, so their state is polled.
  await until(() => child.isMinimized());
  await parent.restore();
  await until(() => child.isVisible());
  await parent.destroy();
  await until(() => child.isDestroyed());
});

test('a window keeps to its own page; what it may not show it can only download', async () => {
  // Each refusal logs one warning, so the number of calls tells when an attempt has been dealt
  // with.
  const log = vi.spyOn(console, 'warn').mockReturnValue();
  await run('room', `location.href = '${outsideAddress}/page'`);
  await until(() => log.mock.calls.length === 1);
  // Even another page of the shell itself is refused: a window stays with the one it was opened
  // for.
  await run('room', `location.href = '/other.html'`);
  await until(() => log.mock.calls.length === 2);
  await run(
    'room',
    `{ const form = document.createElement('form');
       form.method = 'post'; form.action = '${outsideAddress}/form'; document.body.append(form); form.submit() }`,
  );
  await until(() => log.mock.calls.length === 3);
  // With `noopener` the opening page gets no handle, so these windows must be dealt with without
  // its help.
  for (const [index, values] of [`''`, `'', '', 'noopener'`, `'/room.html', '', 'noopener'`].entries()) {
    await run('room', `void open(${values})`);
    await until(() => log.mock.calls.length === 4 + index);
  }
  // Refused windows may exist for a moment; in the end `room` is the one page left.
  await until(async () => {
    const { targetInfos } = await client.command('room', 'Target.getTargets');
    return targetInfos.filter(({ type }: { type: string }) => type === 'page').length === 1;
  });
  expect(await run('room', 'location.pathname')).toBe('/room.html');
  // The first address was requested but its page not shown; the form never reached the server.
  expect(outsideRequests).toEqual(['GET /page']);

  // The history is cleared after loading, so the first step back has nowhere to go. The hash adds
  // an entry within the same document, and stepping back over it is allowed.
  await run('room', `history.back(); location.hash = 'part'; history.back()`);
  await until(async () => (await run('room', 'location.href')).endsWith('/room.html'));
});

test('downloads are saved beside the files of the user, whatever their link looks like', async () => {
  const room = client.shell.windowById(1)!;
  // Would refuse to close, and records being asked: following a download link must not be taken
  // for leaving the page.
  const mayClose = vi.fn(() => false);
  room.setCloseGuard(mayClose);
  const done: unknown[] = [];
  room.on('download', (download) => done.push(download));
  const downloads = join(client.folder, 'downloads');
  await mkdir(downloads);
  // Takes the name that the first downloads will want, to show that they do not overwrite it.
  await writeFile(join(downloads, 'picture.png'), 'of the user');

  // The first name comes from the address and the content type. The second link's name is ignored
  // because the file has another origin; the third is the page's own, so its name counts.
  const links = [
    `href: '${outsideAddress}/picture'`,
    `href: '${outsideAddress}/picture', download: 'ignored.png'`,
    `href: URL.createObjectURL(new Blob(['made here'])), download: 'Capture-1.png'`,
  ];
  for (const [index, link] of links.entries()) {
    await run('room', `Object.assign(document.createElement('a'), { ${link} }).click()`);
    await until(() => done.length === index + 1);
  }
  // A page knows what it has saved by the name that it gave.
  const names = ['picture.png', 'picture.png', 'Capture-1.png'];
  // Reports give the wanted name, without the number that the saved file received: `picture
  // (1).png` is reported as `picture.png`.
  expect(done).toEqual(names.map((fileName) => ({ state: 'completed', fileName })));
  const saved = ['Capture-1.png', 'picture (1).png', 'picture (2).png', 'picture.png'];
  expect((await readdir(downloads)).sort()).toEqual(saved);
  expect(await readFile(join(downloads, 'picture.png'), 'utf8')).toBe('of the user');
  expect(await readFile(join(downloads, 'Capture-1.png'), 'utf8')).toBe('made here');
  expect(mayClose).not.toHaveBeenCalled();
  // The window is shared, so the refusing guard must not stay behind.
  room.setCloseGuard(null);
});

test('a crashed page is told and can be taken away; the others work on', async () => {
  const window = await client.open('child');
  const gone = new Promise<string>((done) => window.on('gone', done));
  // Not awaited: the page that would have to answer is ending.
  void client.command('child', 'Page.crash');
  expect(await gone).toBeTruthy();
  expect(await isAlive('room')).toBe(true);
  // Only the process has ended; the window stands until the program destroys it.
  expect(window.isDestroyed()).toBe(false);
  await window.destroy();
  expect(window.isDestroyed()).toBe(true);
});

test('a message box answers with the pressed button, or with none when it is closed', async () => {
  const ask = () =>
    client.shell.messageBox({ title: '提示', message: '<b>1 & 2</b>', buttons: ['确定', '取消'] });
  const isShown = (page: string) =>
    until(() => run(page, `document.querySelectorAll('button').length === 2`));
  const pressed = ask();
  // Boxes are numbered in the order they open. This test uses up 1 and 2, and the next one counts
  // on 3.
  await isShown('page-1');
  // The tags appear as text, so a message is not read as markup.
  expect(await run('page-1', 'document.body.innerText')).toContain('<b>1 & 2</b>');
  await run('page-1', `document.querySelectorAll('button')[1].focus()`);
  const enter = { key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 };
  void client.command('page-1', 'Input.dispatchKeyEvent', { type: 'keyDown', ...enter });
  // The index of the focused second button.
  expect(await pressed).toBe(1);

  const closed = ask();
  await isShown('page-2');
  void client.command('page-2', 'Page.close');
  expect(await closed).toBe(-1);
});

test('a page that hangs is told and can be loaded anew, even when no other page can ask its user', async () => {
  const window = await client.open('child');
  // Takes away the shared window, so this test has to stay last.
  await client.shell.windowById(1)!.destroy();
  const hangs = new Promise<void>((done) => window.on('unresponsive', done));
  const gone = vi.fn();
  window.on('gone', gone);
  // Gets no regular answer, and its failure when the process is ended is of no interest.
  void run('child', 'for (;;);').catch(() => {});
  // Comes after four checks in a row have found the same ping unanswered.
  await hangs;
  // Nobody presses its button, so the answer is not awaited; what counts is that the box can
  // appear beside the hanging page.
  void client.shell.messageBox({ title: '提示', message: '', buttons: ['等待'] });
  expect(await until(() => run('page-3', 'document.querySelectorAll("button").length'))).toBe(1);
  const loaded = new Promise<void>((done) => window.on('ready', done));
  // Ends the page's process, since a new document would wait for the old one. The promise does not
  // cover the loading that follows, hence the wait for `ready`.
  await window.reload();
  await loaded;
  // An end brought about by the reload is not reported as `gone`.
  expect([await isAlive('child'), gone.mock.calls.length]).toEqual([true, 0]);
});
