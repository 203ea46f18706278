import { expect, test, vi } from 'vitest';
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

test('a stored live that is incomplete is passed over and logged, and fails no list', () => {
  const run = (demoData: boolean) => seed({ now: 0, origin: '', demoData });
  const stored = run(true);
  Object.assign(stored.lives, { live_9: { alive_id: 'live_9', title: 'Half' }, broken: null });
  Object.assign(stored.lives.live_8!, { studio: { viewers: {} } });
  const log = vi.fn();
  const { lives } = takeUp(stored, run(false), 1000, log);
  expect(Object.keys(lives)).not.toContain('live_9');
  expect(lives.live_8!.studio!.chat).toEqual([]);
  expect(log).toHaveBeenCalledTimes(2);
});

test('no room or group of a live or a class bears the id of another one', () => {
  const { lives, lessons } = seed({ now: 0, origin: '', demoData: true });
  const ids = [
    ...Object.values(lives).flatMap(({ room_id, group_id }) => [room_id, group_id]),
    ...Object.values(lessons).map(({ room_id }) => room_id),
  ];
  expect(new Set(ids).size).toBe(ids.length);
});
