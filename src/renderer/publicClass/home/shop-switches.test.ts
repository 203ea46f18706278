// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { useBeautyModule, useRoomModule } from '../store';
import { openLive } from '../testing/open-live';
import { loadShopSwitches } from './use-shop-switches';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('switches that the server refuses at first come later, and hold up nothing', async () => {
  let refusals = 2;
  // Counts down from 2: the first two requests are refused, the third gets the switches.
  const answer = () => {
    if (refusals-- > 0) throw refusal(5);
    return { is_gray_beauty: { shop: 1 }, client_close_lottery: { shop: 1 } };
  };
  const effects = { start: vi.fn(async () => true), followAccount: vi.fn(async () => {}) };
  const { enter } = openLive({
    answers: { '/_alive/client/is_in_special_menu': answer },
    services: { effects },
  });
  const { leave } = enter(() => ({ loading: loadShopSwitches() }));
  await vi.advanceTimersByTimeAsync(0);
  // The first refusal has already come, yet the effects run and the lottery switch still has its
  // usual value.
  expect([effects.start.mock.calls.length, useRoomModule().isInLotteryGray]).toEqual([1, false]);
  // Long enough for the repeated requests to get through to the third.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([useRoomModule().isInLotteryGray, useBeautyModule().abvbUserConfig]).toEqual([true, true]);
  // The late answer doesn't start the effects a second time; they are told to follow the account
  // instead, as the beauty switch is on.
  expect([effects.start.mock.calls.length, effects.followAccount.mock.calls.length]).toEqual([1, 1]);
  leave();
});
