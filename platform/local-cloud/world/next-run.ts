import { HOUR, MINUTE, SECOND } from './clock';
import type { Lesson, Live, Person, WorldData } from './model';
import { emptyRoom, MOST_DELAYS } from './open-room';
import { emptyStudio, type Studio, type Viewer } from './studio-model';

/** A live that started longer ago gets its seeded state back. */
const LONGEST_LIVE = 12 * HOUR;

const isTaught = (lesson: Lesson, now: number) =>
  lesson.begun_by !== '' && lesson.state === 1 && now < lesson.stop_at;
const isHeld = (live: Live, now: number) => live.state === 1 && now < live.start_at + LONGEST_LIVE;

/** Nobody waits longer for a presenter whose server was away. */
const LONGEST_OUTAGE = 5 * MINUTE;

/** Viewers whose pages return by themselves after a restart of the server. */
export const isWatching = ({ online, has_client }: Viewer): boolean => Boolean(online && has_client);

/** A stream goes on as soon as its presenter is back, unless the server was away for long. */
function takeUpPush(live: Live, studio: Studio, now: number): void {
  const { state, since, seen = since } = studio.push;
  if (!state || (isHeld(live, now) && now < seen + LONGEST_OUTAGE)) return;
  live.total_seconds += Math.round((seen - since) / SECOND);
  studio.push = { state: 0, user_id: '', since: 0 };
  studio.main_user_id = '';
}

function takeUpLesson(old: Lesson, fresh: Lesson | undefined, now: number): void {
  if (old.room) old.room = { ...emptyRoom(), ...old.room };
  for (const [id, member] of Object.entries(old.room?.members ?? {})) {
    member.is_online = fresh?.room?.members[id]?.is_online ?? 0;
  }
  if (!fresh || isTaught(old, now)) return;
  const { start_at, stop_at, state, actual_start_at, play_url, is_close_loop } = fresh;
  Object.assign(old, { start_at, stop_at, state, actual_start_at, play_url, is_close_loop, begun_by: '' });
  if (old.room) Object.assign(old.room, { delays_left: MOST_DELAYS, ends_on_time: false });
}

/** Above all ids of demo lessons. */
const FIRST_KEPT_ID = 900_000;

/** Copies recorded lessons, so that they stay available when the demo lessons are reset. */
function keepTaught(stored: WorldData, fresh: WorldData): void {
  for (const lesson of Object.values(stored.lessons)) {
    const isTaught = lesson.state === 2 && lesson.begun_by !== '' && !lesson.is_close_loop;
    if (!isTaught || !fresh.lessons[lesson.id]) continue;
    const id = String(FIRST_KEPT_ID + ++stored.lastId);
    stored.lessons[id] = { ...lesson, id, room_id: `9${id}1`, room: undefined };
  }
}

function takeUpLive(old: Live, fresh: Live | undefined, now: number): void {
  if (old.studio) {
    old.studio = { ...emptyStudio(), ...old.studio };
    takeUpPush(old, old.studio, now);
    const { viewers, connections } = old.studio;
    for (const viewer of Object.values(fresh?.studio?.viewers ?? {})) {
      if (!viewers[viewer.user_id]?.has_client) viewers[viewer.user_id] = viewer;
    }
    if (!isHeld(old, now)) Object.assign(connections, fresh?.studio?.connections);
  }
  if (!fresh || isHeld(old, now)) return;
  const { start_at, state, total_seconds, room_id, group_id } = fresh;
  Object.assign(old, { start_at, state, total_seconds, room_id, group_id });
}

/** Each browser that watches a live is a person of its own; one that has only looked on leaves nothing behind. */
export function forgetGuests(stored: WorldData): void {
  const withoutViewers = (name: string, value: unknown) => (name === 'viewers' ? undefined : value);
  const seen = new Set(JSON.stringify(stored.lives, withoutViewers).match(/un?_\d+/g));
  const watching = new Set(
    Object.values(stored.lives).flatMap(({ studio }) =>
      Object.values(studio?.viewers ?? {}).flatMap((viewer) => (isWatching(viewer) ? viewer.user_id : [])),
    ),
  );
  const isForgotten = ({ is_guest, unionid, real_user_id }: Person) =>
    is_guest && !seen.has(unionid) && !seen.has(real_user_id) && !watching.has(real_user_id);
  for (const person of Object.values(stored.people).filter(isForgotten)) {
    delete stored.people[person.unionid];
    for (const { studio } of Object.values(stored.lives)) delete studio?.viewers[person.real_user_id];
  }
  const isKnown = ([, unionid]: [string, string]) => unionid in stored.people;
  stored.sessions = Object.fromEntries(Object.entries(stored.sessions).filter(isKnown));
}

/** One incomplete record would fail every list that it stands in. */
function dropIncomplete(stored: WorldData, fresh: WorldData, log: (text: string) => void): void {
  const courses = { ...fresh.courses, ...stored.courses };
  const shops = { ...fresh.shops, ...stored.shops };
  const isLesson = ({ id, title, people, class_id }: Lesson) =>
    Boolean(id) && typeof title === 'string' && Array.isArray(people) && class_id in courses;
  const isLive = ({ alive_id, title, lecturers, app_id }: Live) =>
    Boolean(alive_id) && typeof title === 'string' && Array.isArray(lecturers) && app_id in shops;

  function check<Row extends object>(rows: Record<string, Row>, isComplete: (row: Row) => boolean): void {
    for (const [id, row] of Object.entries(rows)) {
      if (row && isComplete(row)) continue;
      delete rows[id];
      log(`The stored record "${id}" is incomplete and was passed over`);
    }
  }
  check(stored.lessons, isLesson);
  check(stored.lives, isLive);
}

/**
 * Merges the stored data with fresh seed data. Demo lessons and lives get new times, so that they can be
 * held again; those in progress keep their state.
 */
export function takeUp(
  stored: WorldData,
  fresh: WorldData,
  now: number,
  log: (text: string) => void = () => {},
): WorldData {
  dropIncomplete(stored, fresh, log);
  keepTaught(stored, fresh);
  for (const [id, lesson] of Object.entries(stored.lessons)) takeUpLesson(lesson, fresh.lessons[id], now);
  for (const [id, live] of Object.entries(stored.lives)) takeUpLive(live, fresh.lives[id], now);
  for (const [id, { ready_at }] of Object.entries(fresh.materials)) {
    const old = stored.materials[id];
    if (old && ready_at > now) old.ready_at = ready_at;
  }
  // An earlier run may have had fewer records. Files of lessons that it knew may have been deleted since.
  for (const material of Object.values(fresh.materials)) {
    if (material.lesson_id && !stored.lessons[material.lesson_id]) stored.materials[material.id] = material;
  }
  stored.lessons = { ...fresh.lessons, ...stored.lessons };
  stored.lives = { ...fresh.lives, ...stored.lives };
  stored.courses = { ...fresh.courses, ...stored.courses };
  stored.people = { ...fresh.people, ...stored.people };
  stored.shops = { ...fresh.shops, ...stored.shops };
  forgetGuests(stored);
  return stored;
}
