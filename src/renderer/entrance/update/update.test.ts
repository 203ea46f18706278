// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '@foundation/ui';
import { SILENCE, startEntrance } from '../testing/entrance';
import { useUpdate } from './use-update';

/**
 * With `is_alert` 1 this answer opens the update view by itself at the start; tests override
 * single fields to get the other cases.
 */
const NEWS = {
  is_update: 1,
  is_alert: 1,
  version: '1.11.0',
  remark: '',
  update_button_state: 1,
  url: 'http://feed',
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Mounting runs the start check, and the 100 ms let its promises settle, so tests begin with the
 * first answer or failure already handled.
 */
async function start(answer: object, settings = {}) {
  const entrance = startEntrance({ 'client.check_version': () => answer }, settings);
  const update = entrance.enter(useUpdate);
  await vi.advanceTimersByTimeAsync(100);
  return { ...entrance, update };
}

// The last column counts requests. An alert opens the view, whose watcher asks a second time;
// quiet news only raises the flag. An empty version skips both, so the flag stays false.
test.each([
  ['an alert', NEWS, 'update', true, 2],
  ['quiet news', { ...NEWS, is_alert: 0 }, '', true, 1],
  ['no news', { version: '' }, '', false, 1],
])('%s at the start', async (_name, answer, view, isNew, questions) => {
  const { store, asked } = await start(answer);
  expect(store).toMatchObject({ versionModalState: view, hasNewVersion: isNew });
  expect(asked('client.check_version')).toHaveLength(questions);
});

// The error closes the view but keeps the mandatory news, so the about view is tested while that
// news still holds.
test('a client that must be updated keeps its update view, but not the about view', async () => {
  const { update, store, shell } = await start({ ...NEWS, is_must_update: 1 });
  expect(update.closeIcon.value).toBe(false);
  await update.update();
  shell.receive('updateError');
  store.changeVersionModalState('about');
  expect(update.closeIcon.value).toBe(true);
});

// The failed start leaves its check due, and the retry counts as a start again; otherwise the
// alert wouldn't open the view.
test('a start without a network learns of news as soon as there is one', async () => {
  let answer: () => object = () => Promise.reject(SILENCE);
  const { enter, store } = startEntrance({ 'client.check_version': () => answer() });
  enter(useUpdate);
  await vi.advanceTimersByTimeAsync(100);
  answer = () => NEWS;
  await vi.advanceTimersByTimeAsync(6000);
  expect(store).toMatchObject({ versionModalState: 'update', hasNewVersion: true });
});

// The failed start opens no view. Opening it by hand asks again, and that failure's text is what
// the view shows.
test('a check that fails shows only to who has asked', async () => {
  const { store, update } = await start(Promise.reject(SILENCE));
  expect(store.versionModalState).toBe('');
  store.changeVersionModalState('update');
  await vi.advanceTimersByTimeAsync(100);
  expect(update.errText.value).toBe('版本信息获取失败，请检查网络连接');
});

// The progress reached decides the word: at 42 both an error and silence mean failure, at 100
// silence means the version is installed.
test.each([
  ['fails', 42, (receive: (channel: string) => void) => receive('updateError'), '更新失败，请稍后重试'],
  ['falls silent', 42, () => void vi.advanceTimersByTime(30_000), '更新失败，请稍后重试'],
  ['waits for a room', 100, () => void vi.advanceTimersByTime(30_000), '新版本已安装，下次启动时生效'],
])('an update that %s ends with a word', async (_name, percent, end, word) => {
  const { store, update, shell } = await start(NEWS);
  const said = vi.fn();
  vi.spyOn(toast, 'error').mockImplementation(said);
  vi.spyOn(toast, 'success').mockImplementation(said);
  await update.update();
  expect(shell.sent).toContainEqual({ to: 0, channel: 'checkForUpdate', values: ['http://feed'] });
  vi.advanceTimersByTime(29_000);
  shell.receive('updateDownloadProgress', [percent + 0.7]);
  // The two waits add up to 58 s, beyond the 30 s limit, yet the update still runs because the
  // progress in between restarted the clock. The 42.7 received is shown as 42.
  vi.advanceTimersByTime(29_000);
  expect([update.percentage.value, update.isUpdateProgress.value]).toEqual([percent, true]);
  end((channel) => shell.receive(channel));
  expect(store.versionModalState).toBe('');
  // Both kinds of toast share one mock, so this also proves that just one message appeared.
  expect(said.mock.calls).toEqual([[word]]);
});
