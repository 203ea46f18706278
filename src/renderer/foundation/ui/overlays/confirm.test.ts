// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Countdown, type CountdownMessage } from '../countdown/countdown';
import { confirm, dismissConfirm } from './confirm';
import type { CustomDialogProps } from './custom-dialog';

// Runs the real `Countdown` in the test's own thread, so that the fake timers drive it. The
// override must follow the spread, or the actual module's exports would win.
vi.mock('../countdown', async () => ({
  ...(await vi.importActual<object>('../countdown/countdown')),
  createCountdown(onTick: (seconds: number) => void) {
    const countdown = new Countdown(onTick, () => {});
    return { send: (message: CountdownMessage) => countdown.receive(message) };
  },
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // A closed dialog is unmounted by a timer. It has to run while the clock is still fake, before
  // the page is emptied.
  vi.runAllTimers();
  vi.useRealTimers();
  document.body.innerHTML = '';
});

/**
 * In document order: with two buttons, the confirm button is at index 1.
 */
const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('.dialog-frame footer button')];
const press = (text: string) =>
  buttons()
    .find((button) => button.textContent?.includes(text))!
    .click();
const key = (name: string) =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }));
/**
 * Dispatched on the frame itself, so the target lies outside the box. `detail` counts the clicks
 * in a row: 2 is the second press of a double click.
 */
const pressBeside = (detail = 1) =>
  document
    .querySelector('.dialog-frame')!
    .dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail }));

/** The question's outcome: "confirmed", "moreButtonClick", "cancelled" or "open". */
async function ask(options: CustomDialogProps, answer: () => void): Promise<string> {
  let outcome = 'open';
  // Both handlers are attached at once, so a cancelled question leaves no unhandled rejection. A
  // question that never settles leaves the outcome at "open".
  confirm({ title: 'Leave?', ...options }).then(
    (result) => (outcome = result ?? 'confirmed'),
    () => (outcome = 'cancelled'),
  );
  // The dialog must be rendered before it can be answered; the tick after the answer lets the
  // promise's handlers run before the outcome is read.
  await nextTick();
  answer();
  await nextTick();
  return outcome;
}

// Each row holds a name, the options, the act and the expected outcome. `dismissConfirm` gives
// "open", since withdrawing a question neither resolves nor rejects its promise.
test.each<[string, CustomDialogProps, () => void, string]>([
  ['the confirm button', {}, () => press('确定'), 'confirmed'],
  ['the cancel button', {}, () => press('取消'), 'cancelled'],
  ['the third button', { moreText: 'Later' }, () => press('Later'), 'moreButtonClick'],
  ['Esc', {}, () => key('Escape'), 'cancelled'],
  ['a press beside the box', {}, pressBeside, 'cancelled'],
  ['the second press of a double click', {}, () => pressBeside(2), 'open'],
  ['a press beside a box that must be answered', { isShadowClose: false }, pressBeside, 'open'],
  ['Esc without any way to cancel', { isShadowClose: false, cancelText: '' }, () => key('Escape'), 'open'],
  ['the page itself', { confirmType: 'leave' }, () => dismissConfirm('leave'), 'open'],
])('%s settles the question', async (_name, options, answer, outcome) => {
  expect(await ask(options, answer)).toBe(outcome);
});

test('a dismissed question leaves the screen', async () => {
  await ask({ confirmType: 'leave' }, () => dismissConfirm('leave'));
  // The dialog stays mounted for 400 ms to fade out, so the frame is looked for only after that.
  vi.runAllTimers();
  expect(document.querySelector('.dialog-frame')).toBeNull();
});

test('the countdown shows its seconds and confirms at the end', async () => {
  const outcome = confirm({ countdown: 2 });
  await nextTick();
  expect(buttons()[1]!.textContent).toContain('(2s)');
  // The new second reaches the button's text with Vue's next update, hence the tick after the
  // clock moves.
  vi.advanceTimersByTime(1000);
  await nextTick();
  expect(buttons()[1]!.textContent).toContain('(1s)');
  vi.advanceTimersByTime(1000);
  await expect(outcome).resolves.toBeUndefined();
});

test('the focus goes into the dialog and back', async () => {
  const opener = document.body.appendChild(document.createElement('button'));
  opener.focus();
  const closed = confirm();
  await nextTick();
  expect(document.activeElement?.textContent).toContain('确定');
  press('确定');
  // The dialog is hidden before its promise settles, so the focus is already back once this wait
  // ends.
  await closed;
  expect(document.activeElement).toBe(opener);
});

test('where the focus was nowhere, or its element has gone, the main part of the page gets it', async () => {
  // `returnFocus` looks for `main[tabindex]`; without a tabindex the element could not take the
  // focus at all.
  document.body.innerHTML = '<button></button><main tabindex="-1"></main>';
  const opener = document.querySelector('button')!;
  for (const before of [document.body, opener]) {
    // Focusing the body changes nothing, so the first pass starts without a focused element. The
    // second starts at the button, which is removed while the question is open.
    before.focus();
    const closed = confirm();
    await nextTick();
    if (before === opener) opener.remove();
    press('确定');
    await closed;
    expect(document.activeElement?.tagName).toBe('MAIN');
    // Clears the focus, so that MAIN holds it again only if the next pass puts it there.
    (document.activeElement as HTMLElement).blur();
  }
});

test('a question that is withdrawn from below another leaves it the focus, and later the opener gets it', async () => {
  const opener = document.body.appendChild(document.createElement('button'));
  opener.focus();
  void confirm({ confirmType: 'below' });
  await nextTick();
  // The focus is inside the lower dialog when this one opens, and that place is gone when it
  // closes. The last check therefore needs the opener to be handed on from the withdrawn question.
  const closed = confirm({ confirmText: 'Above' });
  await nextTick();
  dismissConfirm('below');
  await nextTick();
  expect(document.activeElement?.textContent).toContain('Above');
  press('Above');
  await closed;
  expect(document.activeElement).toBe(opener);
});

test('Enter confirms, and the same press reaches nothing behind the dialog', async () => {
  const closed = confirm();
  await nextTick();
  // Must be cancelable, else `defaultPrevented` would stay false whatever the dialog does.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  document.querySelector('[role="dialog"]')!.dispatchEvent(enter);
  await expect(closed).resolves.toBeUndefined();
  expect(enter.defaultPrevented).toBe(true);
});

test.each([
  ['in the page', () => document.body],
  [
    'on the whiteboard',
    () => document.body.appendChild(document.createElement('div')).attachShadow({ mode: 'open' }),
  ],
])('whoever is typing %s when a question comes up answers nothing until he pauses', async (_where, place) => {
  // The field has to be focused before the question opens. Inside a shadow root
  // `document.activeElement` gives only the host, so the second row needs a look into its tree.
  place().appendChild(document.createElement('textarea')).focus();
  const answered = vi.fn();
  void confirm().then(answered);
  await nextTick();
  const enter = () => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    document.querySelector('[role="dialog"]')!.dispatchEvent(event);
  };
  // Presses at 0, 400, 800 and 1200 ms. Each starts the pause of 1000 ms anew; if only the first
  // did, the press at 1200 ms would confirm.
  for (let press = 0; press < 4; press += 1) {
    enter();
    await vi.advanceTimersByTimeAsync(400);
  }
  expect(answered).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  enter();
  await nextTick();
  expect(answered).toHaveBeenCalledOnce();
});

test('a question stands above the dialog that it comes up over', async () => {
  confirm({ zIndex: 'mainDialog' });
  await nextTick();
  confirm();
  await nextTick();
  const frames = [...document.querySelectorAll<HTMLElement>('.dialog-frame')];
  // Equal numbers are enough: of two frames with the same z-index, the later one in the document
  // is painted on top.
  expect(frames.map((frame) => frame.style.zIndex)).toEqual(['514', '514']);
});
