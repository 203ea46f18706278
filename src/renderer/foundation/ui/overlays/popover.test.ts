// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils';
import { h, nextTick } from 'vue';
import { afterEach, expect, test } from 'vitest';
import UiPopover from './UiPopover.vue';

// The views are attached to the page, so one left mounted would be found by the next test.
enableAutoUnmount(afterEach);

async function openMenu(trigger: 'click' | 'hover') {
  const view = mount(UiPopover, {
    attachTo: document.body,
    props: { trigger },
    slots: {
      control: () => h('button', 'Tools'),
      default: () => h('ul', { role: 'menu' }, [h('button', 'First'), h('button', 'Second')]),
    },
  });
  // Without a layout no element takes room, and Tab would reach none.
  Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList;
  const control = view.get('button').element as HTMLElement;
  // `key` and `press` act on the focused element, so the control needs the focus first.
  control.focus();
  await nextTick();
  const key = async (name: string) => {
    const event = new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(event);
    // The second tick covers updates that the first one sets off.
    await nextTick();
    await nextTick();
  };
  const press = async () => {
    (document.activeElement as HTMLElement).click();
    await nextTick();
    await nextTick();
  };
  return { control, key, press, focused: () => document.activeElement?.textContent };
}
/**
 * A closing popup stays in the document while it fades out; its leave class marks it as closed
 * already.
 */
const isOpen = () => document.querySelector('.ui-popover:not(.popover-leave-active)') !== null;

test.each(['click', 'hover'] as const)('a popup that opens by %s is worked by keyboard', async (trigger) => {
  const { control, key, press, focused } = await openMenu(trigger);
  expect(isOpen()).toBe(false);
  await press();
  expect(focused()).toBe('First');
  await key('ArrowDown');
  expect(focused()).toBe('Second');
  await key('Escape');
  expect([isOpen(), document.activeElement]).toEqual([false, control]);
  // Escape has put the focus on the control, so this arrow key opens the popup again, at its first
  // entry.
  await key('ArrowDown');
  expect(focused()).toBe('First');
});

test('a popup closes as Tab leaves it behind', async () => {
  const { control, key, press } = await openMenu('click');
  await press();
  // Goes to "Second", the last element, from which Tab leaves the popup. A dispatched Tab moves no
  // focus by itself, so the control keeps what the popup gives back.
  await key('ArrowDown');
  await key('Tab');
  expect([isOpen(), document.activeElement]).toEqual([false, control]);
});
