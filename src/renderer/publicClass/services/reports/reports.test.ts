// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { useRoomModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { HeatReports } from './heat-reports';

// `HeatReports` sends from a `setTimeout`, so the test moves the clock by hand.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('heat goes out in batches; a refused one comes again later, with what was added meanwhile', async () => {
  let isRefused = true;
  const answer = () => {
    if (isRefused) throw refusal(1, 'Busy');
  };
  const { asked } = openLive({ answers: { '/_thumbs/report_heat': answer } });
  const heat = new HeatReports();
  heat.count('share_heat');
  heat.count('share_heat');
  expect(useRoomModule().liveHot).toBe(20);
  await vi.advanceTimersByTimeAsync(2000);
  isRefused = false;
  heat.count('connect_heat');
  await vi.advanceTimersByTimeAsync(2000);
  // The refusal doubled the pause from 2000 to 4000 ms. The third count started that longer timer,
  // so halfway through it only the refused request has been made.
  expect(asked('/_thumbs/report_heat')).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2000);
  const sent = asked('/_thumbs/report_heat').map(({ heat: batch }) => JSON.parse(batch!));
  // The two refused shares were added back to the pending counts and travel with the later one.
  expect(sent).toEqual([{ share_heat: 2 }, { connect_heat: 1, share_heat: 2 }]);
});
