/*
 * Checks how takeUp merges stored data with a fresh seed when the server starts again. Apart from
 * the check of the seed's ids, each case seeds a world, changes it to what an earlier run might
 * have left, and hands it over with a second seed as the fresh one. takeUp alters the stored data
 * in place, so lessons fetched before the call show the outcome as well.
 */
import { expect, test, vi } from 'vitest';
import { takeUp } from './next-run';
import { roomOf } from './open-room';
import { seed } from './seed/seed';
import { emptyStudio } from './studio-model';

const [BEGUN, MINUTES] = [1_000_000, 60_000];
// The limit is five minutes after `seen`. After 30 minutes the push is reset and the time on air
// up to `seen` is added: 10 minutes make 600 seconds. The outage itself doesn't count.
test.each([
  { outage: 2, push: { state: 1, user_id: 'u_t2' }, total: 5 },
  { outage: 30, push: { state: 0, user_id: '' }, total: 5 + 600 },
])('a presenter goes on after $outage minutes without a server: $push.state', ({ outage, push, total }) => {
  const run = (demoData: boolean) => seed({ now: BEGUN, origin: '', demoData });
  const stored = run(true);
  const seen = BEGUN + 10 * MINUTES;
  Object.assign(stored.lives.live_5!, { state: 1, start_at: BEGUN, total_seconds: 5 });
  stored.lives.live_5!.studio = {
    ...emptyStudio(),
    push: { state: 1, user_id: 'u_t2', since: BEGUN, seen },
  };
  const { live_5 } = takeUp(stored, run(false), seen + outage * MINUTES).lives;
  expect(live_5!.studio!.push).toMatchObject(push);
  expect(live_5!.total_seconds).toBe(total);
});

// After 2 minutes the members still count as present, so the class may wait until its planned end.
// After 30 they are taken out first, and minute 50 is beyond the 15 that an empty class is given.
test.each([
  { outage: 2, keeps: true },
  { outage: 30, keeps: false },
])(
  'a late class keeps its time if its members are back after $outage minutes: $keeps',
  ({ outage, keeps }) => {
    const run = (now: number) => seed({ now, origin: '', demoData: false });
    const data = run(BEGUN);
    const lesson = data.lessons['1001']!;
    const { start_at } = lesson;
    roomOf(lesson, data.people).members.lt_1001_t1!.is_online = 1;
    data.peopled_at = start_at + 20 * MINUTES;
    const now = data.peopled_at + outage * MINUTES;
    takeUp(data, run(now), now);
    // The member is offline either way, since takeUp takes members out again once the times are
    // settled.
    expect([lesson.start_at === start_at, lesson.room!.members.lt_1001_t1!.is_online]).toEqual([keeps, 0]);
  },
);

test('what earlier versions left in rooms that were used is gone, what is prepared stays', () => {
  const run = () => seed({ now: BEGUN, origin: '', demoData: false });
  // Data without `peopled_at` counts as that of an earlier version, whose used rooms are emptied;
  // a recording state other than 'none' marks a room as used.
  const { peopled_at: _none, ...earlier } = run();
  const [used, prepared] = ['1001', '1003'].map((id) => earlier.lessons[id]!);
  for (const lesson of [used!, prepared!]) roomOf(lesson, earlier.people).global_forbid_words = 1;
  used!.room!.recording = 'stopped';
  Object.assign(earlier.lives.live_1!.studio!, { muted: ['u_s1'], template: { id: 'own' } });
  const data = takeUp(earlier, run(), BEGUN);
  expect([used!.room, prepared!.room!.global_forbid_words]).toEqual([undefined, 1]);
  expect([used!.class_no, prepared!.class_no]).toEqual([expect.any(Number), undefined]);
  expect(data.lives.live_1!.studio).toMatchObject({ muted: [], template: { id: 'own' } });
  // The first takeUp has set `peopled_at` to 0, so a room in use is not emptied again.
  used!.room = { ...prepared!.room!, recording: 'running' };
  expect(takeUp(data, run(), BEGUN).lessons['1001']!.room).toBeDefined();
});

test('a stored live that is incomplete is passed over and logged, and fails no list', () => {
  const run = (demoData: boolean) => seed({ now: 0, origin: '', demoData });
  const stored = run(true);
  // The first lacks `lecturers` and `app_id`, the second is null: one log line each. The studio of
  // live_8 is merely filled up from emptyStudio, without a log.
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

test('of the browsers that watched a live those are remembered that took part, or watch it still', () => {
  const stored = seed({ now: 0, origin: '', demoData: false });
  const studio = (stored.lives.live_1!.studio ??= emptyStudio());
  // All three stand in `viewers`, which the search for used ids skips. 902 is also found in
  // `muted`, and 903 is online with a client.
  for (const id of [901, 902, 903]) {
    const guest = { unionid: `un_${id}`, real_user_id: `u_${id}`, is_guest: 1 as const };
    stored.people[guest.unionid] = { ...Object.values(stored.people)[0]!, ...guest };
    stored.sessions[`token${id}`] = guest.unionid;
    studio.viewers[guest.real_user_id] = { user_id: `u_${id}`, nickname: '', avatar: '', online: false };
  }
  studio.muted.push('u_902');
  Object.assign(studio.viewers.u_903!, { online: true, has_client: true });
  const { people, sessions } = takeUp(stored, seed({ now: 0, origin: '', demoData: false }), 1000);
  expect(['un_901', 'un_902', 'un_903'].map((id) => id in people)).toEqual([false, true, true]);
  expect(sessions).toEqual({ token902: 'un_902', token903: 'un_903' });
});

test('of accounts made up by a program the oldest go, and of the others none that has been used', () => {
  const run = () => seed({ now: 0, origin: '', demoData: false });
  const stored = run();
  const empty = { ...stored.people.un_t1!, nickname: '', password: '', is_bind_wx: 0 as const };
  // Without the one with a password and the lecturer 5001 are unused, one more than may stay. Keys
  // keep their order of insertion, so ids[2] is the oldest.
  const ids = Array.from({ length: 5003 }, (_, index) => `un_${1000 + index}`);
  for (const unionid of ids)
    stored.people[unionid] = { ...empty, unionid, real_user_id: unionid.replace('un', 'u') };
  stored.people[ids[0]!]!.password = 'own';
  stored.lives.live_1!.lecturers.push(ids[1]!);
  const { people } = takeUp(stored, run(), 1000);
  expect(ids.filter((id) => !(id in people))).toEqual([ids[2]]);
});
