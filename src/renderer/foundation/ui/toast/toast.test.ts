// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ToastOptions } from './notice';
import { setToastRelay, toast } from './toast';
import { toastPlaces } from './toast-places';

beforeEach(() => void vi.useFakeTimers());
afterEach(async () => {
  setToastRelay(undefined);
  toastPlaces.value = [];
  toast.closeAll();
  await nextTick();
  // What closing has left scheduled runs while the clock is still the fake one; the switch back to
  // real timers would drop it.
  vi.runAllTimers();
  vi.useRealTimers();
});

test.each<[string, ToastOptions, number]>([
  ['a plain notice', {}, 3000],
  ['one with its own time', { duration: 500 }, 500],
  ['one whose work is done', { progress: 100 }, 3000],
  ['one with a button', { button: 'Retry' }, Infinity],
  ['one whose button is an offer', { button: 'OK', duration: 9000 }, 9000],
  ['one that shows progress', { progress: 99 }, Infinity],
  ['one that stays', { stay: true }, Infinity],
])('%s closes in time', (_name, options, closesAfterMs) => {
  const notice = toast({ message: 'Saved', ...options });
  // A toast of 500 ms is still open at 499 and gone at 500. One that stays is tried at 59,999 and
  // 60,000 instead, as the clock can't advance by Infinity.
  vi.advanceTimersByTime(Math.min(closesAfterMs, 60_000) - 1);
  expect(notice.visible).toBe(true);
  vi.advanceTimersByTime(1);
  expect(notice.visible).toBe(closesAfterMs === Infinity);
});

test('progress that reaches its end lets the toast close', () => {
  const notice = toast({ progress: 10 });
  // At 10 no timeout was set, but the toast counts as timed, so the setter starts the full 3000 ms
  // from here.
  notice.progress = 100;
  vi.advanceTimersByTime(3000);
  expect(notice.visible).toBe(false);
});

test('the pointer over a toast keeps it open', () => {
  const notice = toast('Saved');
  vi.advanceTimersByTime(2900);
  notice.stopTimer();
  vi.advanceTimersByTime(10_000);
  // Starts the whole 3000 ms again, not the 100 that were left.
  notice.startTimer();
  vi.advanceTimersByTime(2999);
  expect(notice.visible).toBe(true);
  vi.advanceTimersByTime(1);
  expect(notice.visible).toBe(false);
});

test('what must be seen waits for a user who is at another window', async () => {
  toastPlaces.value = [document.body.appendChild(document.createElement('header'))];
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const notice = toast.success('on stage', { untilSeen: true });
  await nextTick();
  vi.advanceTimersByTime(60_000);
  // Takes the only place and stops the first toast's wait. Its own end after 3000 ms brings the
  // first one back, which then listens for focus anew.
  toast.info('next');
  await nextTick();
  vi.advanceTimersByTime(3000);
  await nextTick();
  expect(notice.visible).toBe(true);
  window.dispatchEvent(new Event('focus'));
  vi.advanceTimersByTime(3000);
  expect(notice.visible).toBe(false);
  hasFocus.mockRestore();
});

test('all toasts stand in one stack and close newest first', async () => {
  const closed: unknown[] = [];
  const onClose = ({ message }: { message: unknown }) => void closed.push(message);
  toast.success('<b>first</b>', { onClose });
  toast({ type: 'unknown', message: 'second', onClose });
  await nextTick();

  const shown = [...document.querySelectorAll('.toast-stack > .toast')];
  expect(shown.map((element) => element.textContent)).toEqual(['<b>first</b>', 'second']);
  expect(shown.map((element) => element.classList[1])).toEqual(['success', 'info']);

  toast.closeAll();
  expect(closed).toEqual(['second', '<b>first</b>']);
});

test('in a top bar toasts take turns, and a dialog covers what waits for an answer', async () => {
  toastPlaces.value = [document.body.appendChild(document.createElement('header'))];
  const shown = async (afterMs = 0) => {
    // Turns are taken in a watcher, so it must run before the clock moves, and once more for what
    // the timers have changed.
    await nextTick();
    vi.advanceTimersByTime(afterMs);
    await nextTick();
    const stack = document.querySelector<HTMLElement>('.toast-stack')!;
    const line = stack.querySelector('.toast:not(.toast-leave-active)');
    return [stack.style.zIndex, line?.querySelector('.message')?.textContent];
  };
  toast.error('no microphone', { button: 'Retry' });
  expect(await shown()).toEqual(['500', 'no microphone']);
  toast.success('camera off');
  expect(await shown(600)).toEqual(['515', 'camera off']);
  // The success before it has been shown for 600 ms and counts as read after 400, so this warning
  // closes it for good.
  toast.warning('seen for a moment');
  expect(await shown(600)).toEqual(['515', 'seen for a moment']);
  // The warning needs 1500 ms to count as read. After 600 it is only put aside, and later gets a
  // full 3000 ms again.
  toast.success('unseen');
  toast.success('newest');
  toast.error('no camera', { button: 'Retry' });
  expect(await shown(2900)).toEqual(['515', 'newest']);
  expect(await shown(100)).toEqual(['515', 'unseen']);
  expect(await shown(3000)).toEqual(['515', 'seen for a moment']);
  // Toasts with a button come after the others, and the newer of the two stands in front.
  expect(await shown(3000)).toEqual(['500', 'no camera']);
});

test('in a top bar work that is done behind other toasts is still told, whatever the clock says', async () => {
  toastPlaces.value = [document.body.appendChild(document.createElement('header'))];
  const work = toast({ message: 'saving', progress: 10 });
  const unread = toast.error('no sound');
  await nextTick();
  // A hidden toast isn't timed, so being full sets no timeout yet; that begins with its turn.
  work.progress = 100;
  // Moves the date but not `performance.now()`, which measures the reading time. By the date the
  // error would be past its 1500 ms and be closed as read.
  vi.setSystemTime(Date.now() + 60_000);
  toast.error('no camera', { duration: 9000 });
  await nextTick();
  vi.advanceTimersByTime(8000);
  expect([work.visible, unread.visible]).toEqual([true, true]);
});

test('the same words again take the place of the first', async () => {
  toast.error('full');
  toast.success('saved');
  toast.error('full');
  // Replaces the plain one before it, since only the toast that is already open must be without a
  // button. The next call finds one with a button and stands beside it.
  toast.error('full', { button: 'Retry' });
  toast.error('full', { button: 'Retry' });
  await nextTick();
  const texts = [...document.querySelectorAll('.toast-stack .message')].map(({ textContent }) => textContent);
  expect(texts).toEqual(['saved', 'full', 'full']);
});

test('a relayed toast shows elsewhere, unless it insists on this window', () => {
  const passedOn: unknown[] = [];
  // `push` returns the new length, so this relay takes whatever it is offered.
  setToastRelay(({ message }) => passedOn.push(message) > 0);
  expect(toast.info('to the status bar').visible).toBe(false);
  expect(toast.info('here', { dontUseToastIpcSender: true }).visible).toBe(true);
  expect(passedOn).toEqual(['to the status bar']);
});
