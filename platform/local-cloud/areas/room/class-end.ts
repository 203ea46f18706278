/*
 * Runs the timers around the planned end of each lesson. planEnd sets the warnings and the end
 * from stop_at, so it has to be called again after stop_at or the state changes. When the end
 * comes, endUnlessProlonged closes the class or lets it run on, and a pass every minute gives
 * lessons their next times and plans those anew.
 */
import type { CloudServices } from '../../contract';
import type { Recordings } from '../../recording/recordings';
import { MINUTE } from '../../world/clock';
import type { Lesson } from '../../world/model';
import { newTimes, type Access } from './access';

const WARNING_BEFORE_END = 5 * MINUTE;

/** Warns before the planned end of a class, ends it when nobody wants to prolong it, and prepares the next one. */
export function createClassEnd({ world }: CloudServices, access: Access, recordings: Recordings) {
  // By lesson id, the functions that call off its timers.
  const planned = new Map<string, (() => void)[]>();

  // Closes without telling the members; end() adds the notice.
  function finish(lesson: Lesson): void {
    lesson.state = 2;
    if (lesson.room)
      Object.assign(lesson.room, {
        tools: [],
        question: undefined,
        timer: undefined,
        sharer: '',
        multiShare: {},
      });
    planned.get(lesson.id)?.forEach((callOff) => callOff());
    recordings.finish(lesson);
  }

  /** Until somebody of the teaching side ends it. */
  function goesOn({ room, begun_by }: Lesson): boolean {
    // A begun class with delays left runs on past stop_at, unless the staff have chosen to end on
    // time.
    return Boolean(begun_by !== '' && room && room.delays_left > 0 && !room.ends_on_time);
  }

  function end(lesson: Lesson): void {
    finish(lesson);
    access.notice({ lesson }, { stateType: 'class_over' });
  }

  function endUnlessProlonged(lesson: Lesson): void {
    if (lesson.state === 1 && !goesOn(lesson)) end(lesson);
  }

  /** Plans the warning and the end anew, whenever one of them has moved. */
  function planEnd(lesson: Lesson): void {
    // The old timers go first, or a prolonged class would still end at its former time.
    planned.get(lesson.id)?.forEach((callOff) => callOff());
    const left = lesson.stop_at - world.now();
    if (lesson.state !== 1 || left < 0) return;
    const tellEnd = () => access.notice({ lesson }, { stateType: 'ends_soon' });
    // The delays left are read when the timer fires, as some may be used up by then.
    const ask = () => {
      const delayTimes = lesson.room?.delays_left ?? 0;
      if (delayTimes > 0) access.notice({ lesson }, { stateType: 'delay_tips', delayTimes });
      else tellEnd();
    };
    const plans = [world.later(left, () => endUnlessProlonged(lesson))];
    if (left >= WARNING_BEFORE_END) plans.push(world.later(left - WARNING_BEFORE_END, ask));
    // For those who have come since.
    for (let before = MINUTE; before < Math.min(WARNING_BEFORE_END, left); before += MINUTE) {
      // With 3 minutes left, these fire 1 and 2 minutes before the end, and the warning at 5
      // minutes is not planned at all.
      plans.push(world.later(left - before, () => goesOn(lesson) || tellEnd()));
    }
    planned.set(lesson.id, plans);
  }

  function prepareNext(): void {
    for (const lesson of world.giveNextTimes({ end, isRecorded: recordings.isMaking })) {
      planEnd(lesson);
      if (lesson.begun_by) recordings.finish(lesson);
      else if (lesson.state === 2) access.notice({ lesson }, { stateType: 'class_over' });
      else access.tellChanges(lesson, newTimes(lesson));
    }
    world.later(MINUTE, prepareNext);
  }

  function planAll(): void {
    Object.values(world.data.lessons).forEach(planEnd);
    world.later(MINUTE, prepareNext);
  }
  planAll();
  world.onReset(planAll);

  return { planEnd, endUnlessProlonged, finish };
}

export type ClassEnd = ReturnType<typeof createClassEnd>;
