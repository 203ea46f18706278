import { HOUR, MINUTE } from './clock';
import type { Lesson, Live, WorldData } from './model';
import { emptyStudio, isWatching, type Studio } from './studio-model';

const LATEST_BEGIN = 15 * MINUTE;
const LONGEST_OVERTIME = 2 * HOUR;
const LONGEST_LIVE = 12 * HOUR;

export interface Occasion {
  now: number;
  /** The server starts: who looks for a class then finds none that should have begun a while ago. */
  isStart: boolean;
  /** Ends a lesson that nobody has ended. */
  end(lesson: Lesson): void;
  /** Its replay is being made. */
  isRecorded(lesson: Lesson): boolean;
}

interface Situation extends Pick<Occasion, 'now' | 'isStart'> {
  /** Somebody is in the class, or teaches in the live. */
  isPeopled: boolean;
  isRecorded: boolean;
}

type Keeps<Row> = (row: Row, at: Situation) => boolean;
const STAGES = ['toCome', 'begun', 'over'] as const;

/**
 * Demo lessons and lives are held again and again. This is how long each keeps its time, by its state. A lesson that
 * has begun ends then; all others get their next time, with an empty room once they were held.
 */
const LESSON_KEEPS_TIME: Record<(typeof STAGES)[number], Keeps<Lesson>> = {
  toCome: ({ start_at, stop_at }, { now, isStart, isPeopled }) =>
    now < (isStart && !isPeopled ? start_at + LATEST_BEGIN : stop_at),
  // Until somebody teaches, the timetable alone says that it runs.
  begun: ({ stop_at, begun_by }, { now, isPeopled }) =>
    now < stop_at || (begun_by !== '' && (isPeopled || now < stop_at + LONGEST_OVERTIME)),
  over: ({ stop_at }, { now, isPeopled, isRecorded }) =>
    isRecorded || (isPeopled && now < stop_at + LONGEST_OVERTIME),
};
const LIVE_KEEPS_TIME: Record<(typeof STAGES)[number], Keeps<Live>> = {
  toCome: ({ start_at }, { now, isStart }) => now < start_at + (isStart ? LATEST_BEGIN : LONGEST_LIVE),
  begun: ({ start_at }, { now, isPeopled }) => isPeopled || now < start_at + LONGEST_LIVE,
  over: ({ start_at }, { now, isStart }) => !isStart && now < start_at + LONGEST_LIVE,
};

/** Some members of demo classes are there all the time, without a client. */
const hasMembers = ({ room }: Lesson, fresh: Lesson | undefined): boolean =>
  Object.values(room?.members ?? {}).some(
    ({ user_id, is_online }) => is_online && !fresh?.room?.members[user_id]?.is_online,
  );

const hasTeachers = ({ studio }: Live, isStart: boolean): boolean =>
  studio?.push.state === 1 || (!isStart && Object.keys(studio?.presences ?? {}).length > 0);

/** Above all ids of demo lessons. */
const FIRST_KEPT_ID = 900_000;

/** A lesson of its own for what was recorded: the demo lesson is held again. */
function keepRecorded(data: WorldData, lesson: Lesson): Lesson {
  const id = String(FIRST_KEPT_ID + ++data.lastId);
  const { room: _room, class_no: _number, ...kept } = lesson;
  return (data.lessons[id] = { ...kept, id, room_id: `9${id}1` });
}

/** Empty, with another whiteboard. */
export function giveNewRoom(data: WorldData, lesson: Lesson, fresh: Lesson | undefined): void {
  Object.assign(lesson, { room: fresh?.room, class_no: ++data.lastId });
}

/** Gives the lessons that have changed. */
function holdAgain(data: WorldData, lesson: Lesson, fresh: Lesson): Lesson[] {
  const { start_at, stop_at, state, actual_start_at, play_url, is_close_loop } = fresh;
  const kept = lesson.begun_by && !lesson.is_close_loop ? [keepRecorded(data, lesson)] : [];
  if (lesson.begun_by) giveNewRoom(data, lesson, fresh);
  Object.assign(lesson, { start_at, stop_at, state, actual_start_at, play_url, is_close_loop, begun_by: '' });
  return [lesson, ...kept];
}

/** What teachers have prepared for a live serves the next time, too. */
export function withMaterial(fresh: Studio, { viewers, ...old }: Studio): Studio {
  const { clients, template, background, quality, slides, board, library, previews } = old;
  const watching = Object.entries(viewers).filter(([, viewer]) => isWatching(viewer));
  return {
    ...fresh,
    ...{ clients, template, background, quality, slides, board, library, previews },
    viewers: { ...fresh.viewers, ...Object.fromEntries(watching) },
  };
}

function holdLiveAgain(live: Live, fresh: Live): void {
  const { start_at, state, total_seconds, room_id, group_id, studio = emptyStudio() } = fresh;
  if (live.studio && live.state === 0) Object.assign(live.studio.connections, studio.connections);
  else if (live.studio) live.studio = withMaterial(studio, live.studio);
  Object.assign(live, { start_at, state, total_seconds, room_id, group_id });
}

/** A new time is never earlier than an old one, unless the clock has been set back: then the old one never comes. */
const timeOf = (
  old: { start_at: number },
  fresh: { start_at: number } | undefined,
  { now, isStart }: Occasion,
) => (isStart && fresh && old.start_at > fresh.start_at ? Infinity : now);

/** Gives the lessons that have changed. */
export function giveNextTimes(data: WorldData, fresh: WorldData, occasion: Occasion): Lesson[] {
  const { isStart } = occasion;
  const changed = Object.values(data.lessons).flatMap((lesson) => {
    const again = fresh.lessons[lesson.id];
    const now = timeOf(lesson, again, occasion);
    const isPeopled = hasMembers(lesson, again);
    if (isPeopled && !isStart) data.peopled_at = now;
    const keepsTime = () =>
      LESSON_KEEPS_TIME[STAGES[lesson.state]](lesson, {
        ...{ now, isStart, isPeopled },
        isRecorded: occasion.isRecorded(lesson),
      });
    if (lesson.state === 1 && !keepsTime()) occasion.end(lesson);
    const isNew = again && (again.start_at !== lesson.start_at || again.state > lesson.state);
    return isNew && lesson.state !== 1 && !keepsTime() ? holdAgain(data, lesson, again) : [];
  });
  for (const live of Object.values(data.lives)) {
    const again = fresh.lives[live.alive_id];
    const now = timeOf(live, again, occasion);
    const at = { now, isStart, isPeopled: hasTeachers(live, isStart), isRecorded: false };
    if (again && again.start_at !== live.start_at && !LIVE_KEEPS_TIME[STAGES[live.state]](live, at)) {
      holdLiveAgain(live, again);
    }
  }
  return changed;
}
