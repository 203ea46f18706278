// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import LiveDialog from './LiveDialog.vue';
import { openLive } from './testing/open-live';

// The click log is replaced by a spy, so the test can count what the dialog records.
test('a press beside the dialog closes it, and its end is counted once', async () => {
  const click = vi.fn();
  const { plugins } = openLive({ services: { sensorsLogService: { click } } });
  const slots = { default: 'Words', footer: 'Buttons' };
  const dialog = mount(LiveDialog, { props: { title: 'Title' }, slots, global: { plugins } });
  const frame = document.querySelector('.dialog-frame')!;
  expect(frame.textContent).toMatch(/Title.*Words.*Buttons/);
  // Sent to the frame itself, so the target of the event is the frame and nothing inside it.
  frame.dispatchEvent(new MouseEvent('mousedown', { detail: 1 }));
  expect(dialog.emitted('close')).toHaveLength(1);
  dialog.unmount();
  // Unmounting after the close must add no second entry.
  expect(click.mock.calls).toEqual([['取消']]);
});
