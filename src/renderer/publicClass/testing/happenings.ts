/*
 * Picks random events for a simulated live, starts them and returns each as a line for the
 * journal. Acts are lists of weight, wording and function; `choose` draws one by weight and runs
 * it without waiting for its end. `happen` covers people and breaks alike, while `press` is
 * limited to what teachers do to the picture.
 */
import type { Chance } from '@foundation/testing/seeded';
import type { Act } from './people';
import type { WholeLive } from './whole-live';
import { aboutPicture, teacherActs } from './teacher-acts';
import { viewerActs } from './viewer-acts';

const SERVICES = ['/local/im', '/socket.io', '/local/av'] as const;

/**
 * Something that happens in a live; told as a line of its journal. `unrest`: the part of it that nobody does, such as
 * breaks.
 */
export function happen(live: WholeLive, chance: Chance, unrest: number): string {
  const text = `message ${live.journal.length}`;
  const teachers = live.teachers.filter(({ canPress }) => canPress);
  const viewers = live.viewers.filter(({ page }) => page?.live.state.value);
  // Teachers are entered twice and so are drawn twice as often: two teachers and two viewers make
  // six entries, four of them teachers.
  const doers = [...teachers, ...teachers, ...viewers];
  const isPresenterAway = teachers.some(({ network, page }) => network?.isDown && page?.stores.live.inClass);
  const doer = doers.length > 0 && !chance.isHit(unrest) ? chance.oneOf(doers) : undefined;
  if (!doer) return choose(fates(live, chance), live, chance);
  const acts =
    'canPress' in doer
      ? teacherActs(doer, chance.oneOf(live.viewers), text, chance, isPresenterAway)
      : viewerActs(doer, text, chance);
  return `${doer.name} ${choose(acts, live, chance)}`;
}

/** A teacher changes what viewers get. */
export function press(live: WholeLive, chance: Chance): string {
  const teachers = live.teachers.filter(({ canPress }) => canPress);
  const onStage = teachers.filter(({ userId }) => userId in live.record.studio.stage);
  // In one case of twenty the teachers off stage may be drawn, too.
  const doers = onStage.length > 0 && chance.isHit(0.95) ? onStage : teachers;
  if (doers.length === 0) return 'nobody can press anything';
  const doer = chance.oneOf(doers);
  return `${doer.name} ${choose(aboutPicture(doer, chance), live, chance)}`;
}

/**
 * An act is copied as often as its weight says: weights 3 and 1 give four entries, and the first
 * act is drawn three times in four. A weight of `undefined` or `false` gives no copies, which
 * rules the act out.
 */
function choose(acts: readonly Act[], live: WholeLive, chance: Chance): string {
  const [, what, run] = chance.oneOf(acts.flatMap((act) => Array<Act>(Number(act[0]) || 0).fill(act)));
  // A rejected promise becomes a line of the journal, so a failed act doesn't stop the run.
  void Promise.resolve(run()).catch((error) => live.log(`  ${what}: ${error}`));
  return what;
}

function fates({ teachers, viewers, time, platform }: WholeLive, chance: Chance): Act[] {
  const everybody = [...teachers, ...viewers];
  const absent = everybody.filter(({ page }) => !page);
  const present = everybody.filter(({ page }) => page);
  // Either can be undefined when its list is empty. The wording is built even for acts that are
  // ruled out, hence `?.` there; the functions may use `!`, since they run only with a weight.
  const [somebody, guest] = [chance.oneOf(present), chance.oneOf(absent)];
  const ms = chance.isHit(0.7) ? chance.between(200, 9000) : chance.between(9000, 40_000);
  const service = chance.oneOf(SERVICES);
  // The first two acts need nobody, so there is something to draw even in an empty live.
  return [
    [4, 'nobody does anything', () => {}],
    [1, 'the server starts anew', () => time.during(platform.restart())],
    [somebody && 6, `${somebody?.name} is cut off for ${ms} ms`, () => somebody!.breakOff(ms)],
    [
      somebody && 3,
      `${somebody?.name} is without ${service} for ${ms} ms`,
      () => somebody!.lose(service, ms),
    ],
    [guest && 6, `${guest?.name} enters`, () => guest!.enter()],
    // An order that is still on its way ends with its window.
    [
      somebody && !somebody.network?.isBusy && 2,
      `${somebody?.name}’s window is gone`,
      () => somebody!.vanish(),
    ],
  ];
}
