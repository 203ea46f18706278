/*
 * Drives a whole main process through a test shell: a test starts a client, lets pages send
 * messages or windows emit events, then checks windows, sent messages, settings and the outcome of
 * the run. The helpers read one shared `client`, so `start` has to run before them. Questions to
 * the user take their answers from a queue that a test fills beforehand. Timers are faked only
 * after the start, and after the class window is open where there is one, so that opening runs on
 * the real clock.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { FileStates } from '@common/file-states';
import { startTestClient, type TestClient } from './testing/start-test-client';

const LINK = 'velmora:///?privateKey=K';

/**
 * Replaced by each `start`. The hook after a test stops just the latest client, and `pages`,
 * `isOpen` and `sentTo` look at that one too.
 */
let client: TestClient;
async function start(options?: Parameters<typeof startTestClient>[0]): Promise<TestClient['shell']> {
  client = await startTestClient(options);
  return client.shell;
}
afterEach(async () => {
  // Real timers come back first, so that a timeout set during the stop can run without anybody
  // advancing a fake clock.
  vi.useRealTimers();
  await client.stop();
});

/**
 * Lists windows in the order of their opening, hidden ones included. `opened` keeps destroyed
 * windows, hence the filter; the "reload" test counts `opened` itself to see those as well.
 */
const pages = () =>
  client.shell.opened.filter((window) => !window.isDestroyed()).map(({ options }) => options.page);
const isOpen = (page: string) => pages().includes(`${page}.html`);
/**
 * Gives one entry per message, holding its arguments without the channel name; a message without
 * arguments is an empty array, so counts still include it.
 */
const sentTo = (page: string, channel: string) =>
  client.shell
    .window(page)
    .sent.filter(([name]) => name === channel)
    .map(([, ...values]) => values);

test('a start opens the entrance and the hidden recording page', async () => {
  const shell = await start();
  expect(pages()).toEqual(['entrance.html', 'shareRecord.html']);
  expect(shell.window('entrance').isVisible()).toBe(true);
  expect(shell.window('shareRecord').isVisible()).toBe(false);
  expect(client.setting('sw')).toBe('1.10.15');
  expect(client.setting('currentWindowIds')).toMatchObject({ entrance: shell.window('entrance').contentId });
  expect(client.setting('shareRecordWindowId')).toBe(shell.window('shareRecord').contentId);
});

test('who holds settings or config.json is told once when somebody else writes them', async () => {
  const shell = await start({ config: { debug: false } });
  const told = () => sentTo('entrance', 'storeChanged').length;
  // Reading the settings is what makes the entrance a holder of them. Its own write in the next
  // step isn't reported back to it.
  shell.request('entrance', 'storeGet');
  await shell.message('entrance', 'storeSet', { role: 0 });
  expect(told()).toBe(0);
  await shell.message('shareRecord', 'storeSet', { role: 1 });
  // The second foreign write adds no message, because the entrance hasn't read the settings again
  // since it was told about the first.
  await shell.message('shareRecord', 'storeClear', ['role']);
  expect(told()).toBe(1);

  expect(shell.request('entrance', 'getLocalConfig')).toEqual({ debug: false });
  // A requested key that the file lacks is left out of the answer: `environment` isn't in the
  // config, so the result is an empty object and not one with an undefined value.
  expect(shell.request('entrance', 'getLocalConfig', ['environment'])).toEqual({});
  writeFileSync(join(client.folder, 'static', 'file', 'config.json'), '{"isOpenLog":true}');
  // The file is written behind the client's back and noticed some time later, so the count has to
  // be waited for. It goes from 1 to 2 because the entrance has read the config as well.
  await vi.waitFor(() => expect(told()).toBe(2));
});

test.each([
  ['1.3.9', undefined],
  [undefined, undefined],
  ['1.4.0', 'T'],
  ['1.10.15', 'T'],
])('a login of client %s leaves the token %s', async (sw, token) => {
  await start({ settings: { sw, token: 'T' } });
  expect(client.setting('token')).toBe(token);
});

test('an invitation is stored, and told to a user who can follow it now', async () => {
  const shell = await start({ settings: { sw: '1.10.15', token: 'T' }, deepLink: LINK });
  expect(sentTo('entrance', 'becomeTeacherEnterLive')).toEqual([[{ result: { privateKey: 'K' } }]]);
  // A link without a `privateKey` leaves the stored one alone and sends nothing; a switch before
  // the link doesn't disturb the reading of it.
  client.startAgain('--headless', 'velmora:///?other=1');
  expect(client.setting('privateKey')).toBe('K');

  await shell.message('entrance', 'createBigClass', 'entrance');
  client.startAgain('velmora:///?privateKey=L');
  expect(client.setting('privateKey')).toBe('L');
  // With a class open the new key L is stored, but the entrance isn't told, so the single message
  // is still the one from the start.
  expect(sentTo('entrance', 'becomeTeacherEnterLive')).toHaveLength(1);
});

test('the client ends when the server has the whole recording, or takes no more', async () => {
  const shell = await start();
  await shell.message('shareRecord', 'recordingUpload', true);
  const ended = vi.fn();
  // The outcome can't be awaited yet, as it must not settle while the upload runs. The spy shows
  // whether it has settled too early.
  void client.outcome.then(ended);
  await shell.window('entrance').close();
  // Leaves a premature end some real time to show itself; a check right after the close could pass
  // before the client had ended.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([isOpen('shareRecord'), ended.mock.calls.length]).toEqual([true, 0]);
  await shell.message('shareRecord', 'recordingUpload', false);
  expect(await client.outcome).toBe('quit');
});

test('the entrance asks before it closes on running uploads, not on those that have failed', async () => {
  const shell = await start();
  // Two questions are expected: 0 keeps the entrance open, 1 lets it close.
  shell.answers.push(0, 1);
  const failed = { state: FileStates.UPLOAD_FAILED, progress: 100 };
  // It has arrived, but the drive doesn't list it yet.
  const arrived = { state: FileStates.UPLOADING, progress: 100 };
  // `file_key_list` names the settings that hold the single uploads. The state decides and not the
  // progress: both files stand at 100, yet only `file_1` counts as running.
  client.set({ file_key_list: ['file_1', 'file_2'], file_1: arrived, file_2: failed });
  await shell.window('entrance').close();
  // Gives the question raised by the close one turn of the event loop to be asked and answered
  // with 0.
  await new Promise(setImmediate);
  expect([isOpen('entrance'), shell.messages.length]).toEqual([true, 1]);
  await shell.window('entrance').close();
  expect(await client.outcome).toBe('quit');

  const next = await start();
  // With just the failed upload on the list, no question is asked: no answer is queued and
  // `messages` stays empty.
  client.set({ file_key_list: ['file_2'], file_2: failed });
  await next.window('entrance').close();
  expect([await client.outcome, next.messages]).toEqual(['quit', []]);
});

test('a class takes the place of the entrance until it may close', async () => {
  const shell = await start({ settings: { isDisableCloseBigClass: 1, autoReport: true } });
  await shell.message('entrance', 'createBigClass', 'entrance');
  // Asking for a class that is already open must not add a second window, which the exact list of
  // pages below would reveal.
  await shell.message('entrance', 'createBigClass', 'entrance');
  expect(pages()).toEqual(['entrance.html', 'shareRecord.html', 'bigClass.html']);
  expect(shell.window('bigClass').isMaximized()).toBe(true);
  expect(shell.window('entrance').isVisible()).toBe(false);

  await shell.window('entrance').show();
  // During a class, closing the entrance only hides it. It must stay alive, since it is shown and
  // told to reload when the class is over.
  await shell.window('entrance').close();
  expect(shell.window('entrance').isVisible()).toBe(false);
  await shell.window('bigClass').minimize();
  // The guard is 1, so a close becomes a message to the class's page. The window is also brought
  // back from the taskbar, where its user couldn't see the page's reply.
  await shell.window('bigClass').close();
  expect(sentTo('bigClass', 'bigClassClose')).toHaveLength(1);
  expect(shell.window('bigClass').isMinimized()).toBe(false);
  expect([isOpen('entrance'), isOpen('bigClass')]).toEqual([true, true]);

  await shell.message('bigClass', 'createBigClassMemberList');
  // A sub-window isn't destroyed by its own close either: its page gets a request. It is gone from
  // the list of pages once the class has closed.
  await shell.window('bigClassMemberList').close();
  expect(sentTo('bigClassMemberList', 'closeRequest')).toHaveLength(1);
  // The page lifts the guard itself and then asks for the close; in the other order the close
  // would be turned into a message again.
  await shell.message('bigClass', 'storeSet', { isDisableCloseBigClass: 0 });
  await shell.message('bigClass', 'close', { name: 'bigClass', type: 'close' });
  expect(pages()).toEqual(['entrance.html', 'shareRecord.html']);
  expect(shell.window('entrance').isVisible()).toBe(true);
  expect(sentTo('entrance', 'reload')).toHaveLength(1);
  expect(sentTo('entrance', 'auto-report')).toHaveLength(1);

  await shell.window('entrance').close();
  expect(await client.outcome).toBe('quit');
});

// With guard 0 the class window is replaced, so two have been opened and one is destroyed; with
// guard 1 the first one stays. Either way one is left at the end.
test.each([
  [0, 2],
  [1, 1],
])('"reload" with close guard %i leaves one class window, the %ith', async (guard, windows) => {
  const shell = await start({ settings: { isDisableCloseBigClass: guard } });
  await shell.message('entrance', 'createBigClass', 'entrance');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await shell.message('bigClass', 'close', { name: 'bigClass', type: 'reload' });
  await vi.advanceTimersByTimeAsync(600);
  expect(shell.opened.filter(({ options }) => options.page === 'bigClass.html')).toHaveLength(windows);
  expect(pages().filter((page) => page === 'bigClass.html')).toHaveLength(1);
});

test('a pulled class keeps its shape, and its size when it is only moved', async () => {
  const shell = await start();
  await shell.message('entrance', 'createBigClass', 'entrance');
  const room = shell.window('bigClass');
  // `clearTimeout` is faked too, so that a timer set on the fake clock can also be cancelled on it
  // when further events arrive.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await room.unmaximize();
  await room.setBounds({ width: 1300 });
  // The first round lets the pull settle: 1300 × 9 / 16 = 731.25, which becomes 731. The later
  // rounds follow a bare move, which must not change the size again.
  for (let moves = 0; moves < 3; moves += 1) {
    await vi.advanceTimersByTimeAsync(200);
    expect(room.getBounds()).toMatchObject({ width: 1300, height: 731 });
    room.emit('move');
  }
});

test('a class that is no longer maximised fits a small screen', async () => {
  const shell = await start();
  const workArea = { x: 0, y: 0, width: 1280, height: 680 };
  // Only the work area is changed, the other fields of the display stay. It has to be in place
  // before the class opens, as the size is taken from the screen.
  vi.spyOn(shell, 'primaryDisplay').mockReturnValue({ ...shell.primaryDisplay(), workArea });
  await shell.message('entrance', 'createBigClass', 'entrance');
  const room = shell.window('bigClass');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await room.unmaximize();
  room.emit('resize');
  await vi.advanceTimersByTimeAsync(200);
  // The size keeps 16:9 while it fits the work area: 1120 × 9 / 16 = 630, below the 680 that are
  // there.
  expect(room.getBounds()).toMatchObject({ width: 1120, height: 630 });
});

// The width is 1920 in both rows, so height alone makes the difference; the limit lies somewhere
// between 768 and 1040.
test.each([
  ['fills a screen that is too small for it', 768, true],
  ['has its usual size elsewhere', 1040, false],
])('a live %s', async (_what, height, isMaximized) => {
  const shell = await start();
  const workArea = { x: 0, y: 0, width: 1920, height };
  vi.spyOn(shell, 'primaryDisplay').mockReturnValue({ ...shell.primaryDisplay(), workArea });
  await shell.message('entrance', 'createPublicClass', 'entrance');
  expect(shell.window('publicClass').isMaximized()).toBe(isMaximized);
});

test('a class that ends while it opens leaves the entrance in sight', async () => {
  const shell = await start();
  // Bound before the spy is set, or the replacement would call itself without end. The entrance
  // and the recording page are open by now and keep their normal behaviour.
  const openWindow = shell.openWindow.bind(shell);
  vi.spyOn(shell, 'openWindow').mockImplementation(async (options) => {
    const window = await openWindow(options);
    // Destroys the class at the very moment it appears, when the entrance is about to give way.
    // Without a check after the showing, the user would be left with no visible window.
    window.on('show', () => void window.destroy());
    return window;
  });
  await shell.message('entrance', 'createBigClass', 'entrance');
  expect([isOpen('bigClass'), shell.window('entrance').isVisible()]).toEqual([false, true]);
});

test('a class that has closed no longer keeps the machine awake', async () => {
  const shell = await start();
  await shell.message('entrance', 'createBigClass');
  const stopped = vi.spyOn(shell, 'stopPowerSaveBlocker');
  // The page never gives its blocker back. The client has to remember which window asked for the
  // id and release it once, when that window closes.
  const id = shell.request('bigClass', 'powerStart', 'prevent-app-suspension');
  await shell.message('bigClass', 'close', { name: 'bigClass' });
  expect(stopped.mock.calls).toEqual([[id]]);
});

test('a closed live takes its picture viewer and composer pictures with it', async () => {
  const shell = await start({ settings: { privateKey: 'K', isDisableClosePublicClass: 1 } });
  await shell.message('entrance', 'createPublicClass', 'entrance');
  await shell.message('publicClass', 'createImgViewer');
  expect(shell.window('imgViewer').isVisible()).toBe(false);
  const pictures = join(client.folder, 'data', 'imgDataTemp');
  mkdirSync(pictures);

  await shell.message('publicClass', 'closePublicClass', 'close');
  // A refused close must touch nothing: the pictures may still be needed by the live that stays
  // open.
  expect([isOpen('publicClass'), existsSync(pictures)]).toEqual([true, true]);
  await shell.message('publicClass', 'storeSet', { isDisableClosePublicClass: 0 });
  await shell.message('publicClass', 'closePublicClass', 'close');
  // The folder is removed without the close waiting for it, so its end has to be polled for.
  await vi.waitFor(() => expect(existsSync(pictures)).toBe(false));
  expect(pages()).toEqual(['entrance.html', 'shareRecord.html']);
  expect(client.setting('privateKey')).toBeUndefined();
});

test('sub-windows are placed over the class and shown on request', async () => {
  const shell = await start();
  await shell.message('entrance', 'createBigClass', 'entrance');
  await shell.message('bigClass', 'createBigClassMemberList', { x: 10, y: 20 });
  const list = shell.window('bigClassMemberList');
  expect(list.parent).toBe(shell.window('bigClass'));
  expect(sentTo('bigClass', 'bigClassSubWinCreated')).toEqual([['bigClassMemberList']]);
  // An x of 10 lands at 45 and, further down, an x of 5 at 40: the same 35 is added both times,
  // while y is taken as it is. The window stays hidden until its page is ready.
  expect([list.isVisible(), list.getBounds()]).toEqual([false, { x: 45, y: 20, width: 452, height: 562 }]);
  list.emit('ready');
  await vi.waitFor(() => expect(list.isVisible()).toBe(true));
  // The class's page has been loaded anew.
  await shell.message('bigClass', 'createBigClassMemberList');
  expect(sentTo('bigClass', 'bigClassSubWinCreated')).toHaveLength(2);

  const toggle = () =>
    shell.message('bigClass', 'bigClassDisplayWindow', 'bigClassMemberList', {
      type: 'toggle',
      data: { x: 5 },
    });
  await toggle();
  expect(list.isVisible()).toBe(false);
  // Two toggles at once must cancel out. Each has to start from what the previous one asked for;
  // if both went by the visible state, both would show the list.
  await Promise.all([toggle(), toggle()]);
  expect(list.isVisible()).toBe(false);
  await toggle();
  expect([list.isVisible(), list.getBounds().x]).toEqual([true, 40]);

  // Where the user has put it.
  await list.setBounds({ x: 300 });
  const room = shell.window('bigClass');
  const makeRoom = (isWanted: boolean) => shell.message('bigClass', 'makeRoom', isWanted);
  // Visibility after each step. While room is wanted, toggles change only the wish: closed, then
  // open again. Freeing the room doesn't show the list while the class is minimised, so the
  // restore does, giving the one `true`. In the second round the toggle leaves the wish at closed,
  // so it stays hidden.
  const seen: boolean[] = [];
  for (const step of [
    () => makeRoom(true),
    // Open again only once the room is free; closed and opened meanwhile.
    ...[toggle, toggle, () => room.minimize(), () => makeRoom(false), () => room.restore()],
    ...[() => makeRoom(true), toggle, () => makeRoom(false)],
  ]) {
    await step();
    seen.push(list.isVisible());
  }
  expect(seen).toEqual([false, false, false, false, false, true, false, false, false]);
  await shell.message('bigClass', 'bigClassDisplayWindow', 'bigClassMemberList', { type: 'show' });
  await list.setBounds({ x: 300 });
  await makeRoom(true);
  await makeRoom(false);
  // Making room hides the window without forgetting where the user put it; the 300 isn't replaced
  // by the 40 that the page last asked for.
  expect([list.isVisible(), list.getBounds().x]).toEqual([true, 300]);

  // The flag goes to the window named in the message and not to the class that sends it.
  await shell.message('bigClass', 'alwaysOnTopWindow', { key: 'bigClassMemberList', flag: true });
  expect([list.isAlwaysOnTop(), shell.window('bigClass').isAlwaysOnTop()]).toEqual([true, false]);
});

test('the class knows what stands over its page, and the last window goes back to the edge', async () => {
  const shell = await start();
  await shell.message('entrance', 'createBigClass', 'entrance');
  const show = (page: string, type: string) =>
    shell.message('bigClass', 'bigClassDisplayWindow', page, { type, data: { x: -60, y: 100 } });
  for (const page of ['bigClassMemberList', 'bigClassInteraction']) {
    // Builds the channel from the page's name, for example `createBigClassMemberList`.
    await shell.message('bigClass', `create${page[0]!.toUpperCase()}${page.slice(1)}`);
    await show(page, 'show');
  }
  // Looks at the latest report only. Matching arrays also compares their lengths, so a hidden
  // window that is still reported makes this fail.
  const told = async (places: object[]) =>
    await vi.waitFor(() => expect(sentTo('bigClass', 'windowsAbove').at(-1)![0]).toMatchObject(places));
  // A negative x counts from the right edge: 1920 - 60 - 35 = 1825, where the list ends, as 1373 +
  // 452 = 1825. The discussion goes to its left with a gap of 8: 1077 + 288 = 1365. Alone, it
  // moves to the edge: 1825 - 288 = 1537.
  const list = { name: 'bigClassMemberList', x: 1373, width: 452 };
  await told([list, { name: 'bigClassInteraction', x: 1077, width: 288 }]);
  await shell.message('bigClassMemberList', 'displayWindow', 'bigClassMemberList', false);
  await told([{ name: 'bigClassInteraction', x: 1537 }]);

  await show('bigClassMemberList', 'show');
  // Back from the taskbar: the class first, its discussion a moment later.
  const discussion = shell.window('bigClassInteraction');
  // The class returns before the discussion, so for a moment the neighbour is missing. The list
  // must not be moved on account of that.
  const before = shell.window('bigClassMemberList').getBounds();
  await discussion.minimize();
  await shell.message('bigClass', 'minimize', { name: 'bigClass' });
  await shell.message('bigClass', 'restore', { name: 'bigClass' });
  await discussion.restore();
  expect(shell.window('bigClassMemberList').getBounds()).toEqual(before);
  // A window that has been moved by hand keeps its place: hiding the list doesn't send the
  // discussion back to 1537.
  await shell.window('bigClassInteraction').setBounds({ x: 20 });
  await show('bigClassMemberList', 'hide');
  await told([{ name: 'bigClassInteraction', x: 20 }]);

  // Both are pressed before the first stands there.
  await show('bigClassInteraction', 'hide');
  const slow = shell.window('bigClassInteraction');
  const appear = slow.show.bind(slow);
  // The delay makes the second request arrive while the first window isn't visible yet. Placement
  // therefore has to reckon with windows that are on their way, or both would take the same spot.
  slow.show = () => wait(10).then(appear);
  await Promise.all([show('bigClassInteraction', 'show'), show('bigClassMemberList', 'show')]);
  await vi.waitFor(() => {
    const [discussion, members] = [slow.getBounds(), shell.window('bigClassMemberList').getBounds()];
    // Clear means that one window ends at or before the start of the other, whichever stands on
    // the left.
    const isClear = discussion.x + discussion.width <= members.x || members.x + members.width <= discussion.x;
    expect([slow.isVisible(), isClear]).toEqual([true, true]);
  });
});

test('the discussion keeps clear of the faces of a share, until somebody moves it', async () => {
  const shell = await start();
  await shell.message('entrance', 'createBigClass', 'entrance');
  const data = { x: 1632, y: 218, boundsFollowBigClass: false };
  // Reports the area of the faces within the shared screen; its lower edge is `y` plus `height`,
  // so 198 when folded and 337 when unfolded.
  const unfold = (height: number) =>
    shell.message('bigClass', 'displayWindow', 'bigClass', true, { x: 1248, y: 108, width: 672, height });
  await unfold(90);
  await shell.message('bigClass', 'createBigClassInteraction', data);
  const discussion = shell.window('bigClassInteraction');
  await discussion.show();
  const places = [discussion.getBounds()];
  for (const height of [229, 90]) {
    await unfold(height);
    places.push(discussion.getBounds());
  }
  // With 229 the faces end at 337, so the discussion starts 8 below at 345 and is cut to 695 to
  // end at 1040, the bottom of the work area. With 90 they end at 198, which leaves the requested
  // 218 and the full height free.
  expect(places.map(({ y, height }) => [y, height])).toEqual([
    [218, 785],
    [345, 695],
    [218, 785],
  ]);
  await discussion.setBounds({ x: 1000 });
  // At x 1000 the discussion still reaches under the faces, which start at 1248, but a place
  // chosen by hand wins over keeping clear.
  await unfold(229);
  expect(discussion.getBounds()).toMatchObject({ x: 1000, y: 218 });
});

test('the windows of a share stand on the display of the class, and go with it when that is unplugged', async () => {
  const shell = await start();
  const primary = shell.primaryDisplay();
  const area = { x: -1280, y: 400, width: 1280, height: 720 };
  // The second display lies to the left of and below the primary one's corner, so its coordinates
  // are negative in x. A place that isn't converted to this display shows up as a wrong number.
  shell.displays = () => [primary, { ...primary, id: '2', bounds: area, workArea: area, isPrimary: false }];
  await shell.message('entrance', 'createBigClass', 'entrance');
  const [room, picker, bar] = ['bigClass', 'bigClassScreenShareWindowSelect', 'bigClassScreenShareStatusBar'];
  await shell.window(room).unmaximize();
  await shell.window(room).setBounds(area);
  await shell.message(room, 'createBigClassScreenShareWindowSelect');
  await shell.message(picker, 'createBigClassScreenShareStatusBar');
  expect(shell.window(picker).getBounds()).toMatchObject({ x: -1040, y: 452 });

  await shell.message(room, 'big-class-screen-share-start');
  await shell.message(room, 'displayWindow', room, true, { x: 920, y: 108, width: 360, height: 90 });
  await shell.message(bar, 'setWindowBounds', { windowName: bar, bounds: { x: 282, y: 0 } });
  const data = { x: 992, y: 218, boundsFollowBigClass: false };
  await shell.message(room, 'createBigClassInteraction');
  await shell.message(bar, 'bigClassDisplayWindow', 'bigClassInteraction', { type: 'show', data });
  const discussion = shell.window('bigClassInteraction');
  const places = () => [room, bar, 'bigClassInteraction'].map((page) => shell.window(page).getBounds());
  // Requested places count from the corner of the class's display at -1280, 400: 920 becomes -360,
  // 282 becomes -998 and 992 becomes -288. The discussion is cut to 502, since 618 + 502 = 1120 is
  // the lower edge of that display.
  expect(places()).toMatchObject([
    { x: -360, y: 508 },
    { x: -998, y: 400 },
    { x: -288, y: 618, height: 502 },
  ]);

  shell.displays = () => [primary];
  // Plays the system, which pushes windows onto the remaining display. These moves must not pass
  // for the user's own, or the discussion would stay at 0, 300.
  for (const page of [room, bar]) await shell.window(page).setBounds({ x: 0, y: 0 });
  await discussion.setBounds({ x: 0, y: 300 });
  discussion.emit('brought-back');
  // The distance to the right edge is kept: 992 + 288 = 1280 on the old display, 1632 + 288 = 1920
  // on this one. There is room for the full height again.
  await vi.waitFor(() => expect(discussion.getBounds()).toMatchObject({ x: 1632, y: 218, height: 785 }));
});

test('sharing the screen frees the status bar and gives the class back afterwards', async () => {
  const shell = await start();
  await shell.message('entrance', 'createBigClass', 'entrance');
  const room = shell.window('bigClass');
  await shell.message('bigClass', 'createBigClassScreenShareWindowSelect');
  await shell.message('bigClassScreenShareWindowSelect', 'createBigClassScreenShareStatusBar');
  const bar = shell.window('bigClassScreenShareStatusBar');
  const before = room.getBounds();

  await shell.message('bigClass', 'big-class-screen-share-start');
  // The class becomes a small window whose size the user can't change, so its least size has to
  // drop before the page can shrink it.
  expect([room.isMaximized(), room.resizable, room.leastSize]).toEqual([
    false,
    false,
    { width: 120, height: 90 },
  ]);
  // As a child the bar would be tied to the class window; it is detached and put on top so that it
  // can stand by itself over the shared screen.
  expect([bar.parent === room, bar.isAlwaysOnTop()]).toEqual([false, true]);
  await room.setBounds({ x: 1500, y: 30, width: 368, height: 247 });

  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await shell.message('bigClassScreenShareStatusBar', 'big-class-screen-share-quit');
  // Its page has shown nothing meanwhile.
  await vi.advanceTimersByTimeAsync(50);
  expect(room.isVisible()).toBe(false);
  await vi.advanceTimersByTimeAsync(300);
  // Shape and parent are restored by 350 ms and the class is certainly visible by 1050 ms. It was
  // hidden at 50 ms, so the change of size begins out of sight.
  expect([room.isMaximized(), room.resizable, bar.parent === room]).toEqual([true, true, true]);
  expect(room.getBounds()).toEqual(before);
  await vi.advanceTimersByTimeAsync(700);
  expect(room.isVisible()).toBe(true);
  // Reports about windows above come at times of their own and are left out; the order of the last
  // three messages is what counts.
  expect(room.sent.filter(([name]) => name !== 'windowsAbove').slice(-3)).toEqual([
    ['quit-screen-share'],
    ['screen-share', false],
    ['switch-record-Window'],
  ]);
});

test('a remote person works the machine only while the whole screen is shared', async () => {
  const shell = await start();
  // Each action is one JSON line in the log; the file doesn't exist before the first action, which
  // reads as an empty journal.
  const journal = () => {
    const path = join(client.folder, 'data', 'remote-control.log');
    return existsSync(path) ? readFileSync(path, 'utf8').trim().split('\n') : [];
  };
  // The click is scaled from the video to the screen: 320 / 640 × 1920 = 960 and 180 / 360 × 1080
  // = 540.
  const press = () =>
    shell.message('bigClass', 'robot', 1, { clientX: 320, clientY: 180, video: { width: 640, height: 360 } });
  await shell.message('entrance', 'createBigClass', 'entrance');
  await shell.message('bigClass', 'createBigClassScreenShareWindowSelect');
  await shell.message('bigClassScreenShareWindowSelect', 'createBigClassScreenShareStatusBar');

  await press();
  await shell.message('bigClass', 'allowRemoteControl', true);
  await press();
  await shell.message('bigClass', 'big-class-screen-share-start');
  expect(journal()).toEqual([]);
  await press();
  await shell.message('bigClassScreenShareStatusBar', 'big-class-screen-share-quit');
  await press();
  // Of four presses one gets through. The first has neither permission nor share, the second only
  // the permission, and the last comes after the share has ended, though the permission was never
  // withdrawn.
  expect(journal()).toEqual(['["move",960,540]', '["press"]', '["release"]']);
});

test('a crashed class is reported to its user, then the client ends without asking', async () => {
  const shell = await start({ config: { environment: 'nowhere' }, settings: { isDisableCloseBigClass: 1 } });
  await shell.message('entrance', 'createBigClass', 'entrance');
  await shell.message('bigClass', 'createBigClassMemberList');
  const reload = vi.spyOn(shell.window('bigClassMemberList'), 'reload');
  // Losing a sub-window costs no more than a reload of its page; the recording isn't stopped.
  shell.window('bigClassMemberList').emit('gone', 'killed');
  expect(reload).toHaveBeenCalledOnce();
  expect(sentTo('shareRecord', 'shareRecord')).toEqual([]);

  shell.window('shareRecord').emit('gone', 'killed');
  await new Promise(setImmediate);
  expect(client.setting('shareRecordCrashed')).toBe(1);
  // The stored id must belong to the recording page that is there after the crash, as other pages
  // find it by this setting.
  expect(client.setting('shareRecordWindowId')).toBe(shell.window('shareRecord').contentId);

  shell.window('bigClass').emit('gone', 'oom');
  expect(sentTo('shareRecord', 'shareRecord')).toEqual([[{ type: 'stop', data: {} }]]);
  // Both settings are checked without an await after the event, so they have to be written at
  // once. The guard must fall to 0, or it would still block the closing of a class whose page is
  // gone.
  expect([client.setting('isCrashBigClass'), client.setting('isDisableCloseBigClass')]).toEqual([true, 0]);
  expect(await client.outcome).toBe('quit');
});

test('a browser that crashes in class comes back, with a word to its user', async () => {
  const shell = await start({ settings: { isDisableCloseBigClass: 1 } });
  await shell.message('entrance', 'createBigClass', 'entrance');
  shell.events.emit('ended', 'SIGSEGV');
  expect([client.setting('isCrashBigClass'), client.setting('isDisableCloseBigClass')]).toEqual([true, 0]);
  expect(client.logged).toContainEqual(expect.stringMatching(/^error .*SIGSEGV/));
  expect(await client.outcome).toBe('crashed');
  // `start` is about to replace `client`, and the hook after the test reaches only the second one.
  await client.stop();

  const next = await start({ isAfterCrash: true });
  next.window('entrance').emit('ready');
  // The message waits for the entrance to be ready and appears only in a run that follows a crash.
  await vi.waitFor(() => expect(next.messages).toEqual([expect.stringContaining('已重新打开')]));
});

test('the user decides about a page that hangs', async () => {
  const shell = await start();
  const reload = vi.spyOn(shell.window('entrance'), 'reload');
  shell.answers.push(0, 1);
  // The first answer, 0, goes on waiting and leaves the count at 0; the second, 1, reloads the
  // page.
  for (const reloads of [0, 1]) {
    shell.window('entrance').emit('unresponsive');
    await new Promise(setImmediate);
    expect(reload).toHaveBeenCalledTimes(reloads);
  }

  await shell.message('entrance', 'createBigClass', 'entrance');
  await shell.message('bigClass', 'createBigClassScreenShareWindowSelect');
  await shell.message('bigClassScreenShareWindowSelect', 'createBigClassScreenShareStatusBar');
  await shell.message('bigClass', 'big-class-screen-share-start');
  const room = shell.window('bigClass');
  const destroy = vi.spyOn(shell.window('bigClassScreenShareStatusBar'), 'destroy');
  shell.answers.push(1);
  room.emit('unresponsive');
  // Giving up a class that hangs during a share must end the share too, or the status bar would
  // remain without a class.
  await vi.waitFor(() => expect(destroy).toHaveBeenCalledOnce());
  // The class gets its size back, too.
  await vi.waitFor(() => expect(room.resizable).toBe(true));
});

test('a link that the system cannot open is shown', async () => {
  const shell = await start();
  vi.spyOn(shell, 'openExternal').mockRejectedValue(new Error('xdg-open ended with 3'));
  await shell.message('entrance', 'openExternal', 'https://a.example/x');
  // The failure must not reject the page's message; the text contains the address, so the user
  // still has it.
  expect(shell.messages).toEqual([expect.stringContaining('https://a.example/x')]);
});

test('the debug menu changes the environment and starts anew', async () => {
  const shell = await start({ config: { environment: 'current', isOpenLog: true } });
  shell.answers.push(3, 1);
  await shell.message('entrance', 'openDebugMenu');
  expect(await client.outcome).toBe('restart');
  // Compares the exact text: the environment is replaced where it stood and `isOpenLog` survives
  // the rewrite.
  expect(readFileSync(join(client.folder, 'static', 'file', 'config.json'), 'utf8')).toBe(
    '{"environment":"test","isOpenLog":true}',
  );
});

test('pages remove backgrounds and read pictures, nothing else', async () => {
  const shell = await start({ settings: { unionId: 'u-1' } });
  await shell.message('entrance', 'createPublicClass', 'entrance');
  const folder = join(client.folder, 'data', 'virtual');
  expect(shell.request('publicClass', 'customVirtualPath')).toBe(`${folder}/u-1/`);
  mkdirSync(join(folder, 'u-1', 'deep'), { recursive: true });
  for (const name of ['a.png', 'u-1/b.png', 'u-1/deep/c.png']) writeFileSync(join(folder, name), '');
  const remove = (name: string, kind?: number) => shell.request('publicClass', 'removeFile', name, kind);
  // Removable are files directly in the folder or in the user's own `u-1`. Deeper files, a folder
  // itself, a path that climbs out and a missing file all give false instead of throwing.
  expect(
    ['a.png', 'u-1/b.png', 'u-1/deep/c.png', 'u-1', '../settings.json', 'missing'].map((name) =>
      remove(name),
    ),
  ).toEqual([true, true, false, false, false, false]);
  const settings = join(client.folder, 'data', 'settings.json');
  // With kind 1 an absolute path is handed over, which must not open a way around the limits on
  // folders.
  expect(remove(settings, 1)).toBe(false);
  expect(shell.request('publicClass', 'fileExistsSync', settings)).toBe(false);
  // Reading reaches deeper than removing, and this also shows that the refused removal has left
  // the file in place.
  expect(shell.request('publicClass', 'fileExistsSync', join(folder, 'u-1/deep/c.png'))).toBe(true);
});

test('only web addresses reach the browser', async () => {
  const shell = await start();
  // The number 7 stands for a page that sends no string at all. Refused values are dropped
  // quietly, since a rejected message would end the loop.
  for (const address of ['https://a.example/x', 'file:///etc/passwd', 'javascript:alert(1)', 'smb://x', 7]) {
    await shell.message('entrance', 'openExternal', address);
  }
  expect(shell.addresses).toEqual(['https://a.example/x']);
});
