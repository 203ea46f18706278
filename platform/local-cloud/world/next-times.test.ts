/*
 * Checks when demo lessons and lives get their next time, and what they keep of the last one.
 * `pass` seeds fresh data for a moment some minutes after BEGUN and runs giveNextTimes on the
 * stored data, which is altered in place. The seed counts its times from its own `now`, so a new
 * time shows as a start shortly after the pass.
 */
import { expect, test } from 'vitest';
import { HOUR, MINUTE } from './clock';
import type { Lesson, Live, WorldData } from './model';
import { giveNextTimes, type Occasion } from './next-times';
import { roomOf } from './open-room';
import { seed } from './seed/seed';
import { emptyStudio } from './studio-model';

/** Lesson 1001 begins ten minutes later, and lasts an hour. */
const BEGUN = new Date(2026, 2, 9, 9).getTime();
const END = 70;
const TEACHER = 'lt_1001_t1';
const run = (now: number) => seed({ now, origin: '', demoData: true });

function pass(data: WorldData, minutes: number, occasion: Partial<Occasion> = {}) {
  const now = BEGUN + minutes * MINUTE;
  const end = (lesson: Lesson) => void (lesson.state = 2);
  return giveNextTimes(data, run(now), { now, isStart: false, end, isRecorded: () => false, ...occasion });
}

const TAUGHT = { state: 1, begun_by: TEACHER } as const;
const OVER = { state: 2, begun_by: TEACHER } as const;
const START = { isStart: true };
// In minutes, lesson 1001 runs from 10 to 70. A server start gives it up from 25 on; once taught,
// it may last until 190. In the last row the fresh start is -50, earlier than the stored 10, so
// the old time is treated as one that never comes.
test.each<[string, Partial<Lesson>, number, Partial<Occasion>, 'stays' | 'ends' | 'is next']>([
  ['to come', {}, END - 1, {}, 'stays'],
  ['to come, until its planned end', {}, END, {}, 'is next'],
  ['to come, when the server starts', {}, 24, START, 'stays'],
  ['late, when the server starts', {}, 25, START, 'is next'],
  ['taught over its time', TAUGHT, END + 119, START, 'stays'],
  ['taught that nobody has ended', TAUGHT, END + 120, {}, 'is next'],
  [
    'taught that nobody has ended, when its replay comes first',
    TAUGHT,
    END + 120,
    { isRecorded: () => true },
    'ends',
  ],
  ['over', OVER, 30, {}, 'is next'],
  ['over whose replay is being made', OVER, 30, { isRecorded: () => true }, 'stays'],
  ['to come, after the clock was set back', {}, -60, START, 'is next'],
])('a lesson that is %s', (_name, fields, minutes, occasion, outcome) => {
  const data = run(BEGUN);
  const lesson = data.lessons['1001']!;
  Object.assign(lesson, fields);
  // Read before the pass, which changes this very lesson.
  const { state } = lesson;
  pass(data, minutes, occasion);
  const isNext = lesson.start_at === BEGUN + (minutes + 10) * MINUTE && lesson.state === 0;
  expect(isNext ? 'is next' : lesson.state === state ? 'stays' : 'ends').toBe(outcome);
});

test('a class waits for members who are there, and is not waited for when one never leaves', () => {
  const data = run(BEGUN);
  const lesson = data.lessons['1001']!;
  Object.assign(lesson, TAUGHT);
  roomOf(lesson, data.people).members[TEACHER]!.is_online = 1;
  // Minute 370 is beyond the two hours of overtime, but a member who is present keeps a begun
  // class going.
  pass(data, END + 300);
  expect([lesson.state, data.peopled_at]).toEqual([1, BEGUN + (END + 300) * MINUTE]);
  // Once the class is over, presence holds it only until minute 190: at 60 it stays, at 371 it
  // doesn't.
  lesson.state = 2;
  pass(data, 60);
  expect(lesson.state).toBe(2);
  pass(data, END + 301);
  expect(lesson.state).toBe(0);
});

test('the next class begins empty, but for what was prepared since, and the replay of the last one stays', () => {
  const data = run(BEGUN);
  const lesson = data.lessons['1001']!;
  const room = roomOf(lesson, data.people);
  room.members.lu_1001_s1!.reward = 3;
  const { people, room_id } = lesson;
  Object.assign(lesson, { ...OVER, play_url: 'film' });
  const changed = pass(data, 60);
  expect(lesson).toMatchObject({ room: undefined, room_id, play_url: '' });
  // The taught class lives on as a lesson with an id and `room_id` of its own, but without its
  // room.
  const kept = Object.values(data.lessons).find(({ play_url }) => play_url === 'film')!;
  expect(kept).toMatchObject({ state: 2, people, start_at: BEGUN + 10 * MINUTE });
  expect(changed).toEqual(expect.arrayContaining([lesson, kept]));

  const { class_no } = lesson;
  expect(class_no).toBeGreaterThan(0);
  roomOf(lesson, data.people).members.lu_1001_s1!.is_forbid_board = 0;
  // The second class ran from 70 to 130 and nobody began it, so it moves to 140 with the same room
  // and number.
  pass(data, 60 + END);
  expect(lesson.start_at).toBe(BEGUN + (70 + END) * MINUTE);
  expect([lesson.class_no, lesson.room?.members.lu_1001_s1!.is_forbid_board]).toEqual([class_no, 0]);
});

const LONGEST = (12 * HOUR) / MINUTE;
// live_1 starts at minute 5, so its 12 hours end at 725. A server start gives up a live to come
// from minute 20 on, and one that is over at once.
test.each<[string, Partial<Live>, number, Partial<Occasion>, boolean]>([
  ['to come', {}, LONGEST, {}, false],
  ['to come, 12 hours later', {}, LONGEST + 5, {}, true],
  ['over', { state: 2 }, LONGEST, {}, false],
  ['over, 12 hours later', { state: 2 }, LONGEST + 5, {}, true],
  ['over, when the server starts', { state: 2 }, 60, START, true],
  ['begun, when the server starts', { state: 1 }, LONGEST, START, false],
  ['late, when the server starts', {}, 20, START, true],
])('a live that is %s', (_name, fields, minutes, occasion, isNext) => {
  const data = run(BEGUN);
  const live = data.lives.live_1!;
  Object.assign(live, fields);
  pass(data, minutes, occasion);
  expect(live.start_at).toBe(BEGUN + (isNext ? minutes + 5 : 5) * MINUTE);
});

test('the next live has the material of the last one, without its talk and its muted viewers', () => {
  const data = run(BEGUN);
  const live = data.lives.live_2!;
  const slides = [{ file_id: 'f1' }];
  const viewers = { u_s1: { user_id: 'u_s1', online: true, has_client: true }, u_s2: { user_id: 'u_s2' } };
  const talk = { chat: [{ comment_id: 'c1' }], muted: ['u_s1'], likes: 9 };
  live.studio = { ...emptyStudio(), ...({ slides, viewers, ...talk } as object) };
  // It is a round table: its teachers pause now and then.
  Object.assign(live, { state: 1 });
  // A presence alone holds a begun live beyond its 12 hours, except at a server start.
  live.studio.presences.u_t1 = { request_union_id: 'c1', entered: true };
  pass(data, 2 * LONGEST);
  expect(live.studio.chat).toHaveLength(1);
  live.studio.presences = {};
  pass(data, 2 * LONGEST);
  // Since the live had begun, its studio is made anew and only the material is carried over; one
  // still to come would keep its chat. Viewer u_s2 goes, being neither online nor with a client.
  expect(live.studio).toMatchObject({ slides, chat: [], muted: [], likes: 0 });
  expect(Object.keys(live.studio.viewers)).toEqual(['u_s1']);
});
