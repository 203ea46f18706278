// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { usePersonalInfoModule, useRootStore, useStatusBarModule, useStudentModule } from '@classroom/store';
import { enterView, setPageStage, type PageStage } from '@foundation/testing/page-stage';
import { barBounds, type LongToast } from './statusBar/bar-bounds';
import { useStatusBar } from './statusBar/use-status-bar';
import { useWindowSelect } from './windowSelect/use-window-select';

/**
 * The services a view needs from its page, with nothing to wait for and nothing to do.
 */
const copy = { ready: Promise.resolve(), refresh() {}, stop() {} };
let stage: PageStage;
let leave = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  const currentWindowIds = {
    bigClass: 2,
    bigClassScreenShareStatusBar: 3,
    bigClassScreenShareWindowSelect: 4,
  };
  stage = setPageStage({}, { settings: { currentWindowIds } });
});
afterEach(() => {
  leave();
  vi.useRealTimers();
});

/**
 * The full list of values of each message, so that a message sent without any still counts as one
 * entry.
 */
const sentOn = (name: string) =>
  stage.shell.sent.filter(({ channel }) => channel === name).map(({ values }) => values);

// Each size is width and height: the long toast adds 96 to the unfolded bar's 98. On a screen of
// 1920 the bar is centred, for instance at (1920 - 622) / 2 = 649.
test.each<[boolean, string, LongToast[], [number, number]]>([
  [true, '', [], [622, 98]],
  [true, '字'.repeat(46), [], [622, 194]],
  [false, '字'.repeat(46), [], [300, 184]],
  [false, '', ['delayTipState', 'resumeToastState'], [300, 246]],
])('the bar is as high as what it shows (unfolded %s, %s, %s)', (isUnfolded, toast, longToasts, size) => {
  const { width, height, x } = barBounds({ isUnfolded, toast, longToasts }, 1920);
  expect([width, height, x]).toEqual([...size, (1920 - size[0]) / 2]);
});

test('on a small screen the bar leaves room for a face', () => {
  const content = { isUnfolded: true, toast: '', longToasts: [] };
  // In the middle the bar would stand at 372, 329 and 169. The expected places keep 376 free to
  // the right of its 622 instead: 1366 - 622 - 376 = 368, and 282 for 1280. For 960 that would be
  // -38, so the bar starts at 0.
  expect([1366, 1280, 960].map((width) => barBounds(content, width).x)).toEqual([368, 282, 0]);
});

test('a share that ends while a question is open hands it back, and ends once', async () => {
  usePersonalInfoModule().initUserInfo({ role: 0 });
  const view = enterView(() => useStatusBar(copy));
  leave = view.leave;
  const { shell } = stage;
  // No share has started yet, so there is nothing to quit.
  shell.receive('passive-exit');
  expect(sentOn('big-class-screen-share-quit')).toEqual([]);

  // The share is taken up at 59:59, and five seconds later the clock has passed the hour. By then
  // the bar has folded by itself.
  shell.receive('start-screen-share', [{ time: 3599 }]);
  await vi.advanceTimersByTimeAsync(5000);
  expect([view.clockText.value, view.isUnfolded.value]).toEqual(['01:00:04', false]);
  const data = { title: 'Go on?', confirmText: 'Yes', cancelText: 'No', times: 2 };
  // A question needs an answer, so it unfolds the bar.
  shell.receive('class-delay-tip', [{ type: 'confirm', data }]);
  expect(view.isUnfolded.value).toBe(true);
  shell.receive('trtc-callback', [{ type: 'screen-capture-paused', reason: 2 }]);
  expect(view.longToasts.resumeToastState).toBe(true);
  // Both messages end the share, yet the quit may go out just once.
  shell.receive('trtc-callback', [{ type: 'screen-capture-stopped', reason: 0 }]);
  shell.receive('passive-exit');
  await vi.advanceTimersByTimeAsync(0);
  // The open question is handed back with the `times` it came with, so whoever asked isn't left
  // waiting.
  expect(sentOn('class-delay-callback')).toEqual([[2]]);
  expect(sentOn('big-class-screen-share-quit')).toHaveLength(1);
});

test('the bar folds and lets the raised hands go though no word comes that the pointer has left', async () => {
  const view = enterView(() => useStatusBar(copy));
  leave = view.leave;
  stage.shell.receive('start-screen-share', [{ time: 0 }]);
  view.enter();
  await vi.advanceTimersByTimeAsync(9000);
  // The second `enter` starts the ten seconds anew: the bar is still open after 18 seconds in all
  // and folds at 19. The hands are held once, not once for each `enter`, and released with the
  // folding.
  view.enter();
  await vi.advanceTimersByTimeAsync(9000);
  expect(view.isUnfolded.value).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(view.isUnfolded.value).toBe(false);
  expect(sentOn('hold-hands')).toEqual([[true], [false]]);
});

test('a folded bar opens and says so while the class is cut off', async () => {
  const view = enterView(() => useStatusBar(copy));
  leave = view.leave;
  const { shell } = stage;
  shell.receive('start-screen-share', [{ time: 0 }]);
  // Long enough for the bar to fold, so that the opening seen below comes from the lost
  // connection.
  await vi.advanceTimersByTimeAsync(5000);
  const { commit } = useStatusBarModule();
  const states: boolean[][] = [];
  for (const isReached of [true, false, true]) {
    commit('setRoomReached', isReached);
    // The bar follows the store through a watcher, which runs by the next tick.
    await nextTick();
    states.push([view.isUnfolded.value, view.longToasts.cutOffState]);
  }
  expect(states).toEqual([
    [false, false],
    [true, true],
    [false, false],
  ]);
});

test('of several raised hands the first is called, and then the next', () => {
  const view = enterView(() => useStatusBar(copy));
  leave = view.leave;
  const { commit } = useStudentModule();
  for (const userId of ['Li', 'Wu']) commit('pushHandsUpList', { userId, userName: userId, time: 0 });
  // Read at once, since the text changes with each hand that is taken.
  const texts = [view.handsText.value];
  // Takes the first hand out of the queue without waiting for word from the class; the text names
  // Wu right after it.
  view.acceptHand();
  texts.push(view.handsText.value);
  view.acceptHand();
  expect(texts).toEqual(['“Li”等2人举手', '“Wu”']);
  expect(sentOn('hand-up-callback')).toEqual([
    [{ flag: true, userId: 'Li' }],
    [{ flag: true, userId: 'Wu' }],
  ]);
});

test('messages that come during a share are counted until the discussion is open', () => {
  const view = enterView(() => useStatusBar(copy));
  leave = view.leave;
  const { commit } = useStudentModule();
  commit('addUnReadComment', 'm1');
  commit('addUnReadComment', 'm2');
  expect(view.unread.value).toBe('2');
});

// The same message ends the window or leaves it open, depending on who opened it. Choosing another
// source makes no sense once the own share is over, whereas an invitation to share still stands.
test.each([
  ['a choice of another source', 'StatusBar', true],
  ['an invitation', 'MultiShare', false],
])('the end of the own share and %s', (_what, from, isClosed) => {
  const view = enterView(() => useWindowSelect(copy));
  leave = view.leave;
  stage.shell.receive('window-select-show', [{ mode: 'multi', from }]);
  stage.shell.receive('quit-screen-share');
  expect(view.isClosing.value).toBe(isClosed);
});

test('a student who is choosing when his turn comes keeps his choice', () => {
  const view = enterView(() => useWindowSelect(copy));
  leave = view.leave;
  const ask = () => stage.shell.receive('window-select-show', [{ mode: 'multi', from: 'MultiShare' }]);
  ask();
  stage.shell.receive('get-screen-list', [[source('1', 1), source('5', 0)]]);
  view.selectedId.value = '5';
  // The window is already open, so the second request must neither load anew nor reset the choice.
  ask();
  expect([view.selectedId.value, view.isLoading.value]).toEqual(['5', false]);
  view.close();
  // After closing, the same request counts as a new opening: it loads again, and the unconfirmed
  // '5' is forgotten.
  ask();
  expect([view.selectedId.value, view.isLoading.value]).toEqual(['1', true]);
});

test('a choice that is closed before the status bar is ready shares nothing later', async () => {
  const view = enterView(() => useWindowSelect(copy));
  leave = view.leave;
  const open = () => {
    stage.shell.receive('window-select-show', [{ mode: 'single', from: 'LeftBar' }]);
    stage.shell.receive('get-screen-list', [[source('1', 1)]]);
  };
  open();
  // Not awaited, because it is still waiting for the status bar when the window closes.
  void view.confirm();
  view.close();
  await vi.advanceTimersByTimeAsync(1000);
  // Open again before the bar reports, with a source on offer, so that a confirmation left over
  // from the first opening would have something to share.
  open();
  stage.shell.receive('screen-share-status-bar-initialized');
  await vi.advanceTimersByTimeAsync(0);
  expect([sentOn('confirm-share'), view.isConfirming.value]).toEqual([[], false]);
});

/**
 * The tests above may use it, as they run after the whole module has been evaluated. `never` fits
 * the parameter of every call.
 */
const source = (sourceId: string, type: 0 | 1) =>
  ({ sourceId, type, sourceName: sourceId, isMinimizeWindow: false }) as never;

test('newer thumbnails leave the choice alone; a new opening begins with what was shared last', async () => {
  const { shell } = stage;
  const view = enterView(() => useWindowSelect(copy));
  leave = view.leave;
  // The bar's window exists from the start, but that isn't enough to share: the confirmation waits
  // for the message that it is initialized.
  useRootStore().commit('setSubWinCreated', 'bigClassScreenShareStatusBar');
  const list = [source('1', 1), source('2', 1), source('5', 0)];
  shell.receive('window-select-show', [{ mode: 'single', from: 'LeftBar' }]);
  shell.receive('get-screen-list', [list]);
  expect(view.selectedId.value).toBe('1');
  view.selectedId.value = '2';
  // A new array with the same sources, as newer thumbnails would bring it.
  shell.receive('get-screen-list', [[...list]]);
  expect(view.selectedId.value).toBe('2');

  view.selectedId.value = '5';
  const confirming = view.confirm();
  // A full second passes without the bar's message, and nothing may have been sent.
  await vi.advanceTimersByTimeAsync(1000);
  expect(sentOn('confirm-share')).toEqual([]);
  shell.receive('screen-share-status-bar-initialized');
  await confirming;
  expect(sentOn('confirm-share')).toMatchObject([[{ selectScreenId: '5', tabType: 'window' }]]);

  // Chosen but never confirmed, so the next opening goes back to '5', the source that was shared
  // last, though the mode is another.
  view.selectedId.value = '1';
  shell.receive('window-select-show', [{ mode: 'multi', from: 'MultiShare' }]);
  shell.receive('get-screen-list', [list]);
  expect([view.selectedId.value, view.desktops.value.length]).toEqual(['5', 1]);
});
