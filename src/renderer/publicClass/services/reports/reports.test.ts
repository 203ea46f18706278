// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, setPageStage } from '@foundation/testing/page-stage';
import { useRoomModule } from '../../store';
import { HeatReports } from './heat-reports';

beforeEach(() => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
});
afterEach(() => void vi.useRealTimers());

test('heat goes out in batches; a refused one comes again later, with what was added meanwhile', async () => {
  let isRefused = true;
  const stage = setPageStage({
    '/_thumbs/report_heat': () => {
      if (isRefused) throw refusal(1, 'Busy');
    },
  });
  const heat = new HeatReports();
  heat.count('share_heat');
  heat.count('share_heat');
  expect(useRoomModule().liveHot).toBe(20);
  await vi.advanceTimersByTimeAsync(2000);
  isRefused = false;
  heat.count('connect_heat');
  await vi.advanceTimersByTimeAsync(2000);
  expect(stage.asked('/_thumbs/report_heat')).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2000);
  const sent = stage.asked('/_thumbs/report_heat').map(({ heat: batch }) => JSON.parse(batch!));
  expect(sent).toEqual([{ share_heat: 2 }, { connect_heat: 1, share_heat: 2 }]);
});
