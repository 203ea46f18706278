// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { vDebounce, vLang, vLoading, vPopper, vZIndex } from '.';

// The debounce waits pass only when a test advances the time.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The keys are the directive names without the prefix: zIndex answers to v-z-index.
 */
const directives = { debounce: vDebounce, lang: vLang, loading: vLoading, popper: vPopper, zIndex: vZIndex };
/**
 * Each data key is declared as a prop, so setProps renders again and runs the updated hooks as a
 * parent's change would.
 */
const show = (template: string, data: Record<string, unknown> = {}) =>
  mount({ template, directives, props: Object.keys(data) }, { props: data, attachTo: document.body });

/**
 * Exists only once an element with v-popper has been mounted; later tests find the same element
 * again.
 */
const tip = () => document.querySelector<HTMLElement>('.popper')!;
/**
 * Parking the tip leaves its old text in place, so only the class tells whether it is shown.
 */
const shownTip = () => (tip().classList.contains('shown') ? tip().textContent : '');

test('a tip shows its text as text while the pointer is on the element', async () => {
  const view = show('<button v-popper.bottom="text">x</button>', { text: '<b>Mute</b>' });
  await view.trigger('mouseenter');
  expect(shownTip()).toBe('<b>Mute</b>');
  // The pointer is still on the element, so the update itself has to redraw the tip.
  await view.setProps({ text: 'Unmute' });
  expect(shownTip()).toBe('Unmute');
  await view.trigger('mouseleave');
  expect(shownTip()).toBe('');
});

test('a press hides the tip until the pointer has left once', async () => {
  const view = show('<button v-popper.bottom="\'Mute\'">x</button>');
  const enter = () => view.trigger('mouseenter');
  await enter();
  await view.trigger('click');
  // No mouseleave came after the click, so the element still counts as clicked and this enter
  // shows nothing.
  await enter();
  expect(shownTip()).toBe('');
  await view.trigger('mouseleave');
  await enter();
  expect(shownTip()).toBe('Mute');
});

test('a tip stays when the pointer moves onto it, and goes with its element', async () => {
  const view = show('<button v-popper.username="\'A long name\'">x</button>');
  await view.trigger('mouseenter');
  // A relatedTarget that is the tip means the pointer moved onto it, which the leave listener
  // ignores.
  await view.trigger('mouseleave', { relatedTarget: tip() });
  expect(shownTip()).toBe('A long name');
  expect([...tip().classList]).toEqual(['popper', 'username', 'shown']);
  view.unmount();
  expect(shownTip()).toBe('');
});

test('the first event acts at once, a burst once after the wait', async () => {
  const load = vi.fn();
  const view = show('<div v-debounce.scroll.500="load" />', { load });
  // The first of the four scrolls acts at once; the other three become one call when the 500 ms
  // are over, which makes two.
  for (let count = 0; count < 4; count += 1) await view.trigger('scroll');
  expect(load).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(500);
  expect(load).toHaveBeenCalledTimes(2);
});

test('a handler that is new at each update lets no second press through', async () => {
  const send = vi.fn();
  const view = show('<button v-debounce="() => send(count)">{{ count }}</button>', { send, count: 1 });
  await view.trigger('click');
  await view.setProps({ count: 2 });
  await view.trigger('click');
  // The second press falls into the wait of the first. It is held back although the render in
  // between made a new handler.
  expect(send.mock.calls).toEqual([[1]]);
  vi.advanceTimersByTime(200);
  // The delayed call looks up the handler when it runs, so it sends the count of the latest
  // render, 2.
  expect(send.mock.calls).toEqual([[1], [2]]);
});

test('the overlay of a busy element follows its value', async () => {
  const view = show('<div v-loading:shareLoading="busy" />', { busy: true });
  const overlay = view.get<HTMLElement>('.loading-directives.share-loading');
  expect(overlay.text()).toContain('屏幕共享');
  expect(overlay.element.style.display).toBe('flex');
  await view.setProps({ busy: false });
  // The overlay stays in the element while idle; only its display changes.
  expect(overlay.element.style.display).toBe('none');
});

// Without a modifier the value names the layer. With one, the modifier names the layer and the
// value its sub-layer; a pair without a z-index leaves the style empty.
test.each([
  ['v-z-index="\'tool\'"', '300'],
  ['v-z-index.global="\'dialog\'"', '511'],
  ['v-z-index.video="\'toast\'"', ''],
])('%s', (attribute, zIndex) => {
  expect((show(`<div ${attribute} />`).element as HTMLElement).style.zIndex).toBe(zIndex);
});

test('the language stays on an element whose classes change', async () => {
  const view = show('<button v-lang :class="kind">x</button>', { kind: 'plain' });
  await view.setProps({ kind: 'primary' });
  // The bound class replaced the whole attribute, so the language has been added again after it.
  expect(view.classes()).toEqual(['primary', 'zh']);
});
