/*
 * Lets the staff begin, prolong and end a class, and switch its recording state and video place.
 * Each handler takes lesson and room from access.staff, changes them in place and leaves timers
 * and closing to the functions of ClassEnd. A lesson's state goes from 0 (not begun) to 1
 * (running) to 2 (over).
 */
import { Refusal, type CloudServices, type Routes } from '../../contract';
import { SECOND, timeText } from '../../world/clock';
import type { Lesson } from '../../world/model';
import { badFields } from '../support/refusals';
import type { Access } from './access';
import type { ClassEnd } from './class-end';

/** Begin, longer, over; and the recording. */
export function classStateRoutes(
  { world }: CloudServices,
  access: Access,
  { planEnd, endUnlessProlonged, finish }: ClassEnd,
): Routes {
  // A running class passes even after stop_at, a class not begun only up to stop_at, and one that
  // is over never.
  function checkTime({ state, stop_at }: Lesson): void {
    if (state === 1 || (state === 0 && world.now() <= stop_at)) return;
    throw new Refusal(1002, { zh: '已过上课时间，无法开始上课', en: 'The time of this class has passed' });
  }

  return {
    'manage/qv.big_class.lesson.before_test': (request) => {
      checkTime(access.staff(request).lesson);
      return {};
    },

    'manage/qv.big_class.lesson.state': (request) => {
      const { lesson, me } = access.staff(request);
      const wanted = request.number('lesson_state');
      if (wanted !== 1 && wanted !== 2) throw badFields('课程状态无效', 'There is no such state');
      if (wanted === 2) {
        finish(lesson);
      } else {
        checkTime(lesson);
        // The first to begin it stays. This stands outside the state check, since a lesson can be
        // running with nobody noted yet.
        lesson.begun_by ||= me.user_id;
        // Beginning a running class again keeps its first actual_start_at and its timers.
        if (lesson.state === 0) {
          Object.assign(lesson, { state: 1, actual_start_at: world.now() });
          planEnd(lesson);
        }
      }
      return {
        actual_start_time: lesson.actual_start_at ? timeText(lesson.actual_start_at) : '',
        stop_time: timeText(lesson.stop_at),
      };
    },

    'manage/qv.big_class.lesson.set_delay': (request) => {
      const { lesson, room } = access.staff(request);
      const seconds = request.number('delay_time');
      // Zero or less means "do not prolong". Before stop_at this is only noted, and the timer ends
      // the class; after it that timer has already fired, so the class ends here.
      if (seconds <= 0) {
        room.ends_on_time = true;
        if (world.now() >= lesson.stop_at) endUnlessProlonged(lesson);
        return {};
      }
      if (lesson.state !== 1 || room.delays_left <= 0) {
        throw badFields('课程不能再延长了', 'This class cannot be prolonged any more');
      }
      // With 1 delay left, 600 seconds use it up and move stop_at by ten minutes. planEnd comes
      // last because it reads the new stop_at.
      room.delays_left -= 1;
      room.ends_on_time = false;
      lesson.stop_at += seconds * SECOND;
      planEnd(lesson);
      return {};
    },

    'manage/qv.big_class.recording.begin': (request) => {
      access.staff(request).room.recording = 'running';
      return {};
    },
    'manage/qv.big_class.recording.pause': (request) => {
      const { room } = access.staff(request);
      // Only a running recording can pause, and only a paused one resumes; other requests are
      // answered but change nothing.
      if (room.recording === 'running') room.recording = 'paused';
      return {};
    },
    'manage/qv.big_class.recording.resume': (request) => {
      const { room } = access.staff(request);
      if (room.recording === 'paused') room.recording = 'running';
      return {};
    },
    'manage/qv.big_class.recording.stop': (request) => {
      const { room } = access.staff(request);
      if (room.recording !== 'none') room.recording = 'stopped';
      return {};
    },
    'manage/qv.big_class.lesson.set_video_place': (request) => {
      access.staff(request).room.is_hidden_video = request.number('type') === 1 ? 1 : 0;
      return {};
    },
  };
}
