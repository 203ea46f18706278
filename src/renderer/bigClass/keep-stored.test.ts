// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setPageStage, SILENCE } from '@foundation/testing/page-stage';
import { StoredInTurn } from './keep-stored';

beforeEach(() => {
  vi.useFakeTimers();
  setPageStage();
});
afterEach(() => void vi.useRealTimers());

test('the server ends with the latest order, and only that is tried again', async () => {
  const orders = new StoredInTurn();
  const [asked, repeat] = [[] as string[], vi.fn()];
  let isDown = true;
  const store = (action: string) => async () => {
    asked.push(action);
    if (isDown) throw SILENCE;
  };
  // Both orders are given before either store runs. 'open' fails when 'close' is already the
  // latest, so it isn't tried again and gives up its turn.
  for (const action of ['open', 'close']) orders.keep(store(action), repeat);
  await vi.advanceTimersByTimeAsync(2000);
  expect([asked, orders.isUnderWay]).toEqual([['open', 'close'], true]);
  isDown = false;
  // 'close' failed at the start, so its next try is due after 3000 ms, within the 5000 reached
  // here.
  await vi.advanceTimersByTimeAsync(3000);
  expect([asked, orders.isUnderWay]).toEqual([['open', 'close', 'close'], false]);
  // Both orders share `repeat`: one call shows that the abandoned 'open' said nothing.
  expect(repeat).toHaveBeenCalledOnce();
});

test('an order that has waited for its turn is said again, since somebody may have entered meanwhile', async () => {
  const orders = new StoredInTurn();
  const repeat = vi.fn();
  // Occupies the only turn for 5000 ms. The second order counts as told from its `keep` call, so
  // it is past the 1000 ms limit although its own store resolves at once.
  orders.keep(() => new Promise((done) => setTimeout(done, 5000)), vi.fn());
  orders.keep(async () => {}, repeat);
  await vi.advanceTimersByTimeAsync(5000);
  expect(repeat).toHaveBeenCalledOnce();
});
