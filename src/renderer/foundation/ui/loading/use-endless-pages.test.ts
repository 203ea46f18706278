// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createApp, h, ref } from 'vue';
import { installFakeShell } from '../../testing/fake-shell';
import { toast } from '../toast/toast';
import { useEndlessPages } from './use-endless-pages';

beforeEach(() => {
  installFakeShell();
  vi.useFakeTimers();
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(private readonly see: (entries: object[]) => void) {}
      /**
       * The end of the list counts as in view as soon as it is observed, so no scrolling or layout
       * is needed to ask for page 2.
       */
      observe = () => this.see([{ isIntersecting: true, time: 1 }]);
      disconnect() {}
    },
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a next page that fails is told once, and comes after a pause', async () => {
  const error = vi.spyOn(toast, 'error').mockImplementation(() => undefined as never);
  const ask = vi.fn(async (page: number) => ({ list: [page], total: 2 }));
  // Page 1 arrives, the next two requests fail, and the fourth falls back to the function given to
  // vi.fn, which answers with page 2.
  ask
    .mockResolvedValueOnce({ list: [1], total: 2 })
    .mockRejectedValueOnce({})
    .mockRejectedValueOnce({});
  let rows = ref<number[]>([]);
  const app = createApp({
    setup() {
      const body = ref<HTMLElement | null>(null);
      ({ rows } = useEndlessPages(body, ask, () => 'failed'));
      return () => h('div', { ref: body });
    },
  });
  app.mount(document.body.appendChild(document.createElement('div')));
  await vi.advanceTimersByTimeAsync(4000);
  expect([ask.mock.calls.length, rows.value]).toEqual([2, [1]]);
  // The retries come about 5 and then 10 seconds after the failures. The first fails again, but
  // hasFailed is already true, so no second toast appears.
  await vi.advanceTimersByTimeAsync(20_000);
  expect([ask.mock.calls.length, rows.value, error.mock.calls.length]).toEqual([4, [1, 2], 1]);
  app.unmount();
});
