import { expect, test } from 'vitest';
import { takeUp } from './next-run';
import { seed } from './seed';
import { emptyStudio } from './studio-model';

test('nobody is on air after a start, not even in a live that this run would not have made', () => {
  const run = (demoData: boolean) => seed({ now: 0, origin: '', demoData });
  const stored = run(true);
  stored.lives.live_5!.studio = { ...emptyStudio(), push: { state: 1, user_id: 'u_t2', since: 0 } };
  const { lives } = takeUp(stored, run(false), 1000);
  expect(lives.live_5!.studio!.push).toMatchObject({ state: 0, user_id: '' });
});
