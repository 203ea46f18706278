// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { afterEach, expect, test, vi } from 'vitest';
import PagePicture from './PagePicture.vue';

// Runs after a failed test as well, so that fake timers don't leak into a later one.
afterEach(() => void vi.useRealTimers());

test('a page that is still being drawn appears once it is there; one that is broken says so', async () => {
  vi.useFakeTimers();
  // One status for each request, in order: still being drawn, then there.
  const statuses = [202, 200];
  vi.stubGlobal('fetch', async () => ({ status: statuses.shift() }));
  const page = mount(PagePicture, {
    props: { src: 'http://a/thumbnail/9.jpg' },
    slots: { default: 'No picture' },
  });
  await page.get('img').trigger('error');
  await flushPromises();
  expect([page.find('img').exists(), page.text()]).toEqual([false, '']);
  // A board that is refreshed meanwhile has its rows try again, too.
  await page.setProps({ attempt: 1 });
  await page.get('img').trigger('error');
  await flushPromises();
  // The 200 is still unused: the second error came while the page was awaited, and started no
  // request of its own.
  expect(statuses).toEqual([200]);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(page.find('img').exists()).toBe(true);

  // The picture has been loaded again by now, so this error is final and the slot's text appears.
  await page.get('img').trigger('error');
  await flushPromises();
  expect(page.text()).toBe('No picture');
  page.unmount();
});
