// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { mount } from '@vue/test-utils';
import { openLive } from '../../testing/open-live';
import BackgroundPanel from './BackgroundPanel.vue';

/** An address that ends in "gone" can't be loaded. */
class LoadingImage {
  /**
   * Both handlers start as functions that do nothing, so the timer below can call one that nobody
   * has replaced.
   */
  onload = () => {};
  onerror = (_reason: Error) => {};
  set src(address: string) {
    // Answering in a later task leaves the caller time to set its handlers after src, as with a
    // real image.
    setTimeout(() => (address.endsWith('gone') ? this.onerror(new Error('Gone')) : this.onload()));
  }
}

test.each([
  ['https://shop.test/1.jpg', [[{ type: 'background' }]], ''],
  ['https://shop.test/gone', undefined, '图片已丢失'],
])('the stored picture %s is chosen by a press, unless it is lost', async (backgroundVal, changes, text) => {
  vi.stubGlobal('Image', LoadingImage);
  const background = { type: 'color', colorVal: '#18191f', backgroundVal } as const;
  const panel = mount(BackgroundPanel, { props: { background }, global: { plugins: openLive().plugins } });
  const box = panel.get('.box');
  await vi.waitFor(() => expect(box.text()).toContain(text));
  await box.trigger('click');
  // The list is undefined when no event was emitted, as for the lost picture. The other case
  // expects one event with the type alone.
  expect(panel.emitted('change')).toEqual(changes);
});
