import type { CloudServices } from '../../contract';
import type { Recordings } from '../../recording/recordings';
import { MINUTE } from '../../world/clock';
import type { Lesson } from '../../world/model';
import type { Access } from './access';

const WARNING_BEFORE_END = 5 * MINUTE;

/** Warns before the planned end of a class, and ends it when nobody wants to prolong it. */
export function createClassEnd({ world }: CloudServices, access: Access, recordings: Recordings) {
  const planned = new Map<string, (() => void)[]>();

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

  function endUnlessProlonged(lesson: Lesson): void {
    const { state, room, begun_by } = lesson;
    const canGoOn = begun_by !== '' && room && room.delays_left > 0 && !room.ends_on_time;
    if (state !== 1 || canGoOn) return;
    finish(lesson);
    access.notice({ lesson }, { stateType: 'class_over' });
  }

  /** Plans the warning and the end anew, whenever one of them has moved. */
  function planEnd(lesson: Lesson): void {
    planned.get(lesson.id)?.forEach((callOff) => callOff());
    const left = lesson.stop_at - world.now();
    if (lesson.state !== 1 || left < 0) return;
    const warn = () => {
      const left = lesson.room?.delays_left ?? 0;
      const notice = left > 0 ? { stateType: 'delay_tips', delayTimes: left } : { stateType: 'ends_soon' };
      access.notice({ lesson }, notice);
    };
    const plans = [world.later(left, () => endUnlessProlonged(lesson))];
    if (left >= WARNING_BEFORE_END) plans.push(world.later(left - WARNING_BEFORE_END, warn));
    planned.set(lesson.id, plans);
  }

  const planAll = () => Object.values(world.data.lessons).forEach(planEnd);
  planAll();
  world.onReset(planAll);

  return { planEnd, endUnlessProlonged, finish };
}

export type ClassEnd = ReturnType<typeof createClassEnd>;
