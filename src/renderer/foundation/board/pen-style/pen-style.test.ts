/*
 * Checks how a style is completed, which icon a line type gets, and when a tool's popup opens and
 * closes. The popup tests drive `usePenPopup` by hand and move a fake clock to just before or just
 * onto its two limits, 200 ms for closing and 100 ms for the lock.
 */
import { effectScope, nextTick, reactive } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { completeStyle, iconOfType, usePenPopup } from './pen-style';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a style gets the defaults of its layout and keeps what was chosen', () => {
  expect(completeStyle('weight,color')).toEqual({ weight: 50, color: '#ff2700' });
  expect(completeStyle('type,weight,color', { type: [4, 2], weight: 25 })).toEqual({
    type: [4, 2],
    weight: 25,
    color: '#ff2700',
  });
});

test.each([
  [4, 'line'],
  [5, 'oval'],
  [6, 'rect'],
  [[4, 2] as const, 'arrow'],
])('type %j looks like %s', (type, icon) => {
  expect(iconOfType(type)).toBe(icon);
});

/**
 * The scopes are never stopped, so `closeLast` can still point to a popup of an earlier test. Its
 * `hide` then reaches only that popup's own spies.
 */
function popup() {
  const props = reactive({ active: false, clickable: true });
  const hoverLeave = vi.fn();
  return {
    props,
    hoverLeave,
    ...effectScope().run(() => usePenPopup(props, { hover: vi.fn(), hoverLeave }))!,
  };
}

test('leaving and coming back in time keeps the popup open', () => {
  const { isShown, enter, leave, hoverLeave } = popup();
  enter();
  leave();
  // One millisecond before the close; the second `enter` clears the timer, so the next 1000 ms
  // change nothing.
  vi.advanceTimersByTime(199);
  enter();
  vi.advanceTimersByTime(1000);
  expect(isShown.value).toBe(true);
  leave();
  vi.advanceTimersByTime(200);
  expect(isShown.value).toBe(false);
  expect(hoverLeave).toHaveBeenCalledOnce();
});

test('the press that picks the tool leaves the popup open, a later one closes it', async () => {
  const { isShown, enter, toggle, props } = popup();
  enter();
  props.active = true;
  // The watcher that sets the lock runs only in Vue's next flush; without this wait `toggle` would
  // close the popup.
  await nextTick();
  toggle();
  expect(isShown.value).toBe(true);
  vi.advanceTimersByTime(100);
  toggle();
  expect(isShown.value).toBe(false);
});

test('under another window a tool shows its popup only by a press, and closes the last one at once', () => {
  const first = popup();
  const second = popup();
  first.enter();
  second.enter(false);
  expect([first.isShown.value, second.isShown.value]).toEqual([false, false]);
  second.enter();
  expect(second.isShown.value).toBe(true);
});

test('the next tool takes the popup over at once', () => {
  const first = popup();
  const second = popup();
  first.enter();
  first.leave();
  second.enter();
  expect([first.isShown.value, second.isShown.value]).toEqual([false, true]);
  // Taking over has cleared the first popup's own close timer, so it doesn't report leaving twice.
  vi.advanceTimersByTime(1000);
  expect(first.hoverLeave).toHaveBeenCalledOnce();
});
