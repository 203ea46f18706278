import { MINUTE, SECOND } from './clock';
import type { Lesson, Live, Person, WorldData } from './model';
import { giveNewRoom, giveNextTimes, withMaterial } from './next-times';
import { emptyRoom } from './open-room';
import { emptyStudio, isWatching, type Studio } from './studio-model';

/** Nobody waits longer for those whose server was away. */
const LONGEST_OUTAGE = 5 * MINUTE;
/** More than a school's, whose pupils may all log in for the first time on one day. */
const MOST_EMPTY_ACCOUNTS = 5000;

/** A stream goes on as soon as its presenter is back, unless the server was away for long. */
function takeUpPush(live: Live, studio: Studio, now: number): void {
  const { state, since, seen = since } = studio.push;
  if (!state || (live.state === 1 && now < seen + LONGEST_OUTAGE)) return;
  live.total_seconds += Math.round((seen - since) / SECOND);
  studio.push = { state: 0, user_id: '', since: 0 };
  studio.main_user_id = '';
}

/** Members come back by themselves; those who only fill a demo class are there already. */
function takeMembersOut({ room }: Lesson, fresh: Lesson | undefined): void {
  for (const [id, member] of Object.entries(room?.members ?? {})) {
    member.is_online = fresh?.room?.members[id]?.is_online ?? 0;
  }
}

function takeUpStudio(live: Live, studio: Studio, fresh: Live | undefined, now: number): void {
  live.studio = { ...emptyStudio(), ...studio };
  takeUpPush(live, live.studio, now);
  const { viewers } = live.studio;
  for (const viewer of Object.values(fresh?.studio?.viewers ?? {})) {
    if (!viewers[viewer.user_id]?.has_client) viewers[viewer.user_id] = viewer;
  }
}

/** Nothing is lost with it: its owner gets the same again at his next login. */
const isEmpty = ({ nickname, password, is_bind_wx, is_following }: Person) =>
  !nickname && !password && !is_bind_wx && !is_following;

/**
 * Each browser that watches a live is a person of its own; one that has only looked on leaves nothing behind. Of the
 * accounts that nobody has used yet the newest stay.
 */
export function forgetUnused(stored: WorldData): void {
  const { people, sessions, ...others } = stored;
  const withoutViewers = (name: string, value: unknown) => (name === 'viewers' ? undefined : value);
  const seen = new Set(JSON.stringify(others, withoutViewers).match(/un?_\d+/g));
  const watching = new Set(
    Object.values(stored.lives).flatMap(({ studio }) =>
      Object.values(studio?.viewers ?? {}).flatMap((viewer) => (isWatching(viewer) ? viewer.user_id : [])),
    ),
  );
  const unused = Object.values(people).filter(
    ({ unionid, real_user_id }) =>
      !seen.has(unionid) && !seen.has(real_user_id) && !watching.has(real_user_id),
  );
  const guests = unused.filter(({ is_guest }) => is_guest);
  const empty = unused.filter((person) => !person.is_guest && isEmpty(person));
  for (const person of [...guests, ...empty.slice(0, -MOST_EMPTY_ACCOUNTS)]) {
    delete people[person.unionid];
    for (const { studio } of Object.values(stored.lives)) delete studio?.viewers[person.real_user_id];
  }
  const isKnown = ([, unionid]: [string, string]) => unionid in people;
  stored.sessions = Object.fromEntries(Object.entries(sessions).filter(isKnown));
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

/** Earlier versions held all classes of a lesson in one room, and emptied no live. */
function emptyUsedRooms(stored: WorldData, fresh: WorldData): void {
  if (stored.peopled_at !== undefined) return;
  stored.peopled_at = 0;
  for (const lesson of Object.values(stored.lessons)) {
    const isUsed = lesson.room && lesson.room.recording !== 'none';
    if (isUsed && !lesson.begun_by) giveNewRoom(stored, lesson, fresh.lessons[lesson.id]);
  }
  for (const live of Object.values(stored.lives)) {
    const { studio = emptyStudio() } = fresh.lives[live.alive_id] ?? {};
    if (live.studio && live.state === 0) live.studio = withMaterial(studio, live.studio);
  }
}

/** Merges the stored data with fresh seed data. What is over or was missed meanwhile gets its next time. */
export function takeUp(
  stored: WorldData,
  fresh: WorldData,
  now: number,
  log: (text: string) => void = () => {},
): WorldData {
  dropIncomplete(stored, fresh, log);
  const lessons = Object.values(stored.lessons);
  const isSoonBack = now < (stored.peopled_at ?? 0) + LONGEST_OUTAGE;
  for (const lesson of lessons) {
    if (lesson.room) lesson.room = { ...emptyRoom(), ...lesson.room };
    if (!isSoonBack) takeMembersOut(lesson, fresh.lessons[lesson.id]);
  }
  for (const live of Object.values(stored.lives)) {
    if (live.studio) takeUpStudio(live, live.studio, fresh.lives[live.alive_id], now);
  }
  emptyUsedRooms(stored, fresh);
  giveNextTimes(stored, fresh, {
    now,
    isStart: true,
    end: (lesson) => (lesson.state = 2),
    isRecorded: () => false,
  });
  for (const lesson of lessons) takeMembersOut(lesson, fresh.lessons[lesson.id]);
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
  forgetUnused(stored);
  return stored;
}
