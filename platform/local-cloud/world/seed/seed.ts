/*
 * Assembles the whole starting data of the world from the builders of the single tables, all given
 * the same time and origin. The fixed records are always included, and `demoData` adds more rows
 * to most tables. The livelier demo state is then written into the lives and lessons already
 * built, so those steps have to come after the tables and before the result is used.
 */
import { MODEL_VERSION, type WorldData } from '../model';
import { DEMO_COURSES, FIXED_COURSES, toCourse } from './courses';
import { demoLessons, fixedLessons, FULL_CLASS, LARGE_CLASS } from './lessons';
import { seedLives } from './lives';
import { seedMaterials } from './materials';
import { picture, seedPeople, seedShops } from './people';
import { fillRoom, gatherLargeClass } from './room';
import { addAudience, seedStudio } from './studio';

interface SeedOptions {
  now: number;
  origin: string;
  /** More than the fixed records, for somebody who looks around. */
  demoData: boolean;
}

/**
 * If two rows share a key, the later one replaces the earlier, so ids have to be unique across
 * fixed and demo rows.
 */
const byKey = <Row, Key extends keyof Row>(rows: Row[], key: Key): Record<string, Row> =>
  Object.fromEntries(rows.map((row) => [String(row[key]), row]));

export function seed({ now, origin, demoData }: SeedOptions): WorldData {
  // Subject `training` with variant `live_2` ends in `cover/training-live_2`.
  const cover = (subject: string, variant = '0') => picture(origin, 'cover', `${subject}-${variant}`);
  const sample = (name: string) => `${origin}/local/sample/${name}`;
  const lessonContext = { now, cover, replay: sample('lesson.mp4') };
  const courses = [...FIXED_COURSES, ...(demoData ? DEMO_COURSES : [])];
  const lessons = byKey(
    [...fixedLessons(lessonContext), ...(demoData ? demoLessons(lessonContext) : [])],
    'id',
  );
  const lives = byKey(seedLives({ now, cover }, demoData), 'alive_id');
  const people = seedPeople(origin, demoData);
  const studioContext = { now, origin, sample };
  const studio = seedStudio(studioContext);
  // Needed with and without demo data, so `live_1` has to be among the lives in both cases;
  // otherwise this throws.
  lives.live_1!.studio = studio;
  // `studio` is the object that the live already holds, so what is added here shows up in it. The
  // rooms need `people`, which is why that table is built earlier.
  if (demoData) {
    addAudience(studio, studioContext);
    fillRoom(lessons[FULL_CLASS]!, people, now);
    gatherLargeClass(lessons[LARGE_CLASS]!, people);
  }
  return {
    version: MODEL_VERSION,
    lastId: 0,
    peopled_at: 0,
    sessions: {},
    people,
    shops: seedShops(origin),
    courses: byKey(
      courses.map((row) => toCourse(row, cover)),
      'id',
    ),
    lessons,
    lives,
    materials: byKey(seedMaterials({ now, sample }, demoData), 'id'),
    feedback: {},
    clientSettings: {},
    unseen: demoData ? { lessons: ['un_t1'], lives: ['un_t1'] } : { lessons: [], lives: [] },
  };
}
